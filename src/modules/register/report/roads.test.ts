import { type Road, shot, walkRoads } from '../../../../test/roads'
import { settled, tapSheet } from '../../../../test/client'
import { fill } from '@/kit/form/fields'
import { reportCtrl } from './report'
import { screens } from './screens'

const tower = { id: 'l-qd-003', lineId: 'l-qd', lineName: '220kV泉东线', towerNo: '003' }
const chain = ['杆塔', '角钢塔', '塔身', '锈蚀', '镀锌层脱落，出现锈坑']
const roads: Road<ReturnType<typeof reportCtrl>>[] = [
  {
    name: 'a defect is reported',
    as: 'zhouqiang',
    from: 'signList',
    open: () => reportCtrl({ ...screens.defectReport.params, item: tower }),
    async fill({ draft, entry }) {
      await draft.ready()
      if (!draft.form.defectClass)
        for (const [index, text] of chain.entries()) {
          void fill(entry.fields()[index], draft.form)
          await settled()
          await tapSheet(text)
        }
      while (draft.photos.photos.length < 2) await draft.photos.put(shot())
    },
    save: ({ next }) => next(),
    record: 'POST /bemrDefectRecord/insertDefect',
  },
]

walkRoads(roads)
