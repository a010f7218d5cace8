import { road } from '../../../../../test/roads'
import { sfPictureInfoCtrl } from './lists'
import { warningDetailCtrl } from './warningDetail'

const feedback = (kind: 'warning' | 'hazard', record: string) =>
  road(`a ${kind} is answered`, {
    as: 'wangfang',
    state: 'warnPictureDetail',
    open: () => warningDetailCtrl({ kind, item: 'warn-1' }),
    fill: ({ fkRemark }) => void (fkRemark.value ||= '吊车已撤离'),
    save: ({ sendFeedback }) => sendFeedback(),
    record,
    single: true,
  })
road('a warning is dismissed in the list', {
  as: 'wangfang',
  state: 'sfPictureInfo',
  open: sfPictureInfoCtrl,
  async fill({ rows, restart, ticks }) {
    if (!rows.length) await restart()
    const row = rows.find(({ id }) => id === 'warn-1')
    if (row && !ticks!.has(row)) ticks!.tap(row)
  },
  save: async screen =>
    screen
      .tickActions()
      .find(({ label }) => label === '误报')!
      .tap(),
  record: 'POST /trans/plcl',
  // after a lost answer he reads in the list how it stands
  isDone: ({ rows }) => rows.length > 0 && rows.every(({ id }) => id !== 'warn-1'),
  single: true,
})

feedback('warning', 'GET /trans/updateWarnRecordsRt')
feedback('hazard', 'GET /trans/updateWarnCenterDealFkRemark')
