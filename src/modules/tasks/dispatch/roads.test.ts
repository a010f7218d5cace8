import { type Road, walkRoads } from '../../../../test/roads'
import { settled } from '../../../../test/client'
import { monthTaskXiaDaCtrl } from './forms/monthTaskXiaDa'

const roads: Road<ReturnType<typeof monthTaskXiaDaCtrl>>[] = [
  {
    name: 'a line is planned for a month',
    as: 'wangfang',
    state: 'monthTaskXiaDa',
    open: () => monthTaskXiaDaCtrl(false),
    async fill({ plan, months, towers, towerList }) {
      Object.assign(plan, { voltageLevel: '220', manager: 'u-liwei', lineId: 'l-qd' })
      await settled()
      if (!towerList.rows.length) await towerList.refresh()
      Object.assign(plan, { importantGrade: '0', inspectionCycle: '30' })
      if (!months.chosen.length) months.tap(12)
      if (!towers.chosen.length) towers.tap(towerList.rows[11])
    },
    save: ({ submit }) => submit(),
    record: 'GET /task/submitForMonthTask',
  },
]

walkRoads(roads)
