import { ref } from 'vue'
import { context } from '@/core/context'
import { alert, loading, toast } from '@/core/feedback'
import { tellRefused } from '@/core/http'
import { gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { type Action, counted, listScreen, serverPage } from '@/kit/list'
import { askedAhead } from '@/kit/load'
import { deleteRecord } from '../deleteRecord'
import { getRoleByRwd } from '../roles'
import { timeText } from '../sheet'
import { kindName } from './blocks'
import { type GpsType, isSecurityLine, type Wire } from './requests'

export interface WireListItem {
  userId?: string
  rwdId: string
  gpsType: GpsType
  /** 0: nothing may be added. */
  notAddFlag?: 0 | '0'
  /** "0": nothing may be changed. */
  isReadOnly?: string
}

/** Deleting is refused once a grounding wire is removed: the next mount of the device relies on this record. */
const refusedDeletion: Action = {
  label: '删除',
  look: 'danger',
  run: () => alert('删除', '接地线已经拆除成功，不给删除！'),
}

function deletionOf(wire: Wire) {
  const isRemovedWire = !isSecurityLine(wire) && !!wire.demolitionDate
  if (isRemovedWire) return refusedDeletion
  // nothing else on the phone shows a wire that still hangs
  const { groundwireNo, groundwireLocationName, insrallDate, demolitionDate } = wire
  const isHanging = insrallDate && !demolitionDate
  const warning = isHanging ? `${groundwireNo}仍挂在${groundwireLocationName}，尚未拆除。` : ''
  return deleteRecord('/jxWorkTask/deleteJdx', wire.id, warning)
}

function removalOf({ ccSign, demolitionDate }: Wire) {
  if (ccSign) return '已拆除'
  return demolitionDate ? '待填写拆除' : '未拆除'
}

/** The grounding wires or the security lines of one task sheet. Its group leader keeps them; others read. */
export function workJdxListCtrl({ item }: { item: WireListItem }) {
  const { rwdId, gpsType } = item
  const mayChange = ref(false)
  const roleKnown = askedAhead(async () => {
    mayChange.value = (await getRoleByRwd(rwdId)).includes('xzfzr') && item.isReadOnly !== '0'
  })
  const add: Action = { label: '新增', look: 'main', run: () => gotoDetail('workJdxForm', { rwdId, gpsType }) }

  return listScreen<Wire>({
    title: `${kindName(item)}列表`,
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/jxWorkTask/workJdxList',
        params: { userId: context.user.id, rwdId, gpsType },
        timeout: 15_000,
        success: '0',
        paging: counted(15),
        refused: ({ flag = '' }) => tellRefused(() => toast(flag, 'bottom')),
      }),
    row: wire => ({
      title: wire.groundwireNo,
      right: removalOf(wire),
      tone: wire.ccSign ? 'good' : 'warn',
      lines: [
        [wire.lineName, wire.groundwireLocationName, wire.phaseName].filter(Boolean).join(' '),
        !!wire.insrallDate && `安装：${spokenTime(timeText(wire.insrallDate))} ${wire.installPerson ?? ''}`,
        !!wire.demolitionDate && `拆除：${spokenTime(timeText(wire.demolitionDate))} ${wire.demolitionPerson ?? ''}`,
      ],
    }),
    async open(wire) {
      await loading(roleKnown).catch(() => {})
      // the device reports the removal time, which alone does not end the record; the signature does
      const canBeChanged = mayChange.value && !wire.ccSign
      // "0" opens the form read-only
      gotoDetail('workJdxForm', {
        id: wire.id,
        name: wire.groundwireNo,
        rwdId,
        gpsType,
        isReadOnly: canBeChanged ? '1' : '0',
      })
    },
    actions: wire => [mayChange.value && deletionOf(wire)],
    buttons: () => [mayChange.value && String(item.notAddFlag) !== '0' && add],
  })
}
