import { type Road, shot, walkRoads } from '../../../../test/roads'
import { settled, tapSheet } from '../../../../test/client'
import { recordOf } from '../../../../demo/register/store'
import { fill } from '@/kit/form/fields'
import { correctionCtrl } from './correction'
import { reportCtrl } from './report'
import { screens } from './screens'

const tower = { id: 'l-qd-003', lineId: 'l-qd', lineName: '220kV泉东线', towerNo: '003' }
const chain = ['杆塔', '角钢塔', '塔身', '锈蚀', '镀锌层脱落，出现锈坑']
const returned = { id: 'defect-l-qd-006' }
const correction: Road<ReturnType<typeof correctionCtrl>> = {
  name: 'a returned defect is corrected',
  as: 'zhouqiang',
  from: 'defectMyList',
  open: () => correctionCtrl({ ...screens.defectXg.params, item: returned }),
  async fill({ draft, loading }) {
    if (!loading.ready) await loading.again()
    draft.form.content = '塔身锈蚀，已拍近照'
    if (draft.photos.photos.length < 2) await draft.photos.put(shot())
  },
  save: ({ next }) => next(),
  record: 'POST /bemrDefectRecord/upDefect',
  meanwhile: world => (recordOf(world, 'defect', returned.id)!.defectLevels = '3'),
}
const roads: Road[] = [
  correction,
  {
    name: 'a defect is reported',
    as: 'zhouqiang',
    from: 'signList',
    open: () => reportCtrl({ ...screens.defectReport.params, item: tower }),
    async fill({ draft, entry }: ReturnType<typeof reportCtrl>) {
      await draft.ready()
      if (!draft.form.defectClass)
        for (const [index, text] of chain.entries()) {
          void fill(entry.fields()[index], draft.form)
          await settled()
          await tapSheet(text)
        }
      while (draft.photos.photos.length < 2) await draft.photos.put(shot())
    },
    save: ({ next }: ReturnType<typeof reportCtrl>) => next(),
    record: 'POST /bemrDefectRecord/insertDefect',
  },
]

walkRoads(roads)
