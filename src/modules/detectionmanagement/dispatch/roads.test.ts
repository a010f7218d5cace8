import type { StateName } from '@/core/screens'
import { road } from '../../../../test/roads'
import { dispatchDetectionTaskCtrl } from './dispatchDetectionTask'
import type { DispatchScreen } from './dispatchForm'
import { xdDetectionTaskCtrl } from './xdDetectionTask'

const given = (name: string, state: StateName, open: () => DispatchScreen, kpiId: string, record: string) =>
  road(name, {
    as: 'wangfang',
    state,
    open,
    async fill({ form, userList }) {
      Object.assign(form, { kpiId, kpiIds: [kpiId], deptId: 'o-1', lineId: 'l-qd', dispatcheDateStr: '2027-01-05' })
      Object.assign(form, { executors: ['u-liwei'], towers: ['l-qd-004'] })
      await userList.restart()
    },
    changes: ({ form }) => void Object.assign(form, { towers: ['l-qd-004', 'l-qd-005'] }),
    record,
  })

given(
  'the inspection of a KPI is given out',
  'dispatchDetectionTask',
  dispatchDetectionTaskCtrl,
  'k-cw',
  'POST /olvuXjKpiTask/saveTask',
)
given(
  'a detection that is due is given out',
  'xdDetectionTask',
  () => xdDetectionTaskCtrl({ jcTaskItme: { kpiId: 'LZJC' } }),
  'LZJC',
  'POST /olvuDetectionWarn/saveTask',
)
