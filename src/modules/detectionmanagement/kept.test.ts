import { keptForm, type } from '../../../test/forms'
import { dispatchDetectionTaskCtrl } from './dispatch/dispatchDetectionTask'
import { xdDetectionTaskCtrl } from './dispatch/xdDetectionTask'

const jcTaskItme = { kpiId: 'LZJC', deptId: 'o-1', lineId: 'l-qd', towerIds: 'l-qd-004' }

keptForm('who inspects which towers', {
  as: 'wangfang',
  state: 'dispatchDetectionTask',
  open: dispatchDetectionTaskCtrl,
  fill({ kind, form: task }) {
    Object.assign(task, {
      kpiId: 'k-cw',
      deptId: 'o-1',
      executors: ['u-liwei'],
      lineId: 'l-qd',
      towers: ['l-qd-004'],
    })
    type(kind.texts, task, { taskName: '冬季测温' })
  },
  entered: ({ form: task }) => ({ ...task }),
})
keptForm('who makes the detections that are due', {
  as: 'wangfang',
  state: 'xdDetectionTask',
  params: { jcTaskItme },
  open: () => xdDetectionTaskCtrl({ jcTaskItme }),
  fill: ({ form: task }) => void Object.assign(task, { kpiIds: ['LZJC', 'ZXJC'], executors: ['u-liwei'] }),
  entered: ({ form: task }) => ({ ...task }),
})
