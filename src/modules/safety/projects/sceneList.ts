import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { weekStrip } from '@/kit/dates/weekStrip'
import { namesOf } from '@/kit/form'
import { counted, listScreen, type ListScreen, serverPage } from '@/kit/list'
import { projectScope } from '../projectRoles'
import { ownCompany, type Scene } from './requests'

/** The sites of a project. The server shows all of them, whichever day is chosen. */
export function olvuJobSenceList1Ctrl({ item: dutyId }: { item: string }): ListScreen<Scene> {
  const stateName = namesOf('WORK_PROCESS')
  return listScreen({
    title: '现场列表',
    period: weekStrip({ today: 'last', note: '列表含全部日期' }),
    async pages({ pageNo }) {
      const scope = projectScope('userId')
      if (!scope) return []
      const params = { dutyId, companyId: ownCompany(), ...scope }
      const url = '/olvuJobRec/findScenePage'
      return serverPage(pageNo, { method: 'post', url, params, success: null, paging: counted(12) })
    },
    row: scene => ({
      title: scene.address,
      right: stateName(scene.status),
      lines: [scene.jobRemarks, `进度 ${scene.percent || 0}%`, spokenTime(scene.sceneDate)],
    }),
    open: ({ id }) => goto('sceneDetails', { item: id }),
    actions: ({ id }) => [{ label: '修改', look: 'aside', run: () => goto('modifyScene', { item: id }) }],
    buttons: () => [{ label: '添加现场', look: 'main', run: () => goto('addScene', { item: dutyId }) }],
  })
}
