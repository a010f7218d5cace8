import { localFile } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { lineYsDangerReCtrl } from './report'
import { lineYsFujianCtrl } from './steps'

const tower = { towerId: 'l-ds-009', towerNo: '009', lineId: 'l-ds', lineName: '110kV东山线' }
const classified = { sbbj: 'pt1', sbbjstr: '杆塔', sdsb: 'pt1k1', sdsbstr: '塔身', recordFinishRemarks: '塔身变形' }
const report = (saveType: '1' | '2', name: string, record: string): Road<ReturnType<typeof lineYsDangerReCtrl>> => ({
  name,
  as: 'yangfan',
  from: 'woderenwuForTower',
  open: () => lineYsDangerReCtrl({ myRTowerItem: tower }),
  async fill({ draft }) {
    await draft.ready()
    Object.assign(draft.form, classified)
    while (draft.photos.photos.length < 2) await draft.photos.put(localFile(`shot-${draft.photos.photos.length}.jpg`))
  },
  save: ({ next }) => next(saveType),
  record,
})
const recheck: Road<ReturnType<typeof lineYsFujianCtrl>> = {
  name: 'an acceptance defect is checked again',
  as: 'yangfan',
  from: 'lineYsDangerFJList',
  open: () => lineYsFujianCtrl({ item: { id: 'ys-3' } }),
  async fill({ draft }) {
    await draft.ready()
    draft.form.flag = 'no'
    if (!draft.photos.photos.length) await draft.photos.put(localFile('shot.jpg'))
  },
  save: ({ tjshSave }) => tjshSave(),
  record: 'POST /lineReYs/shenheYsDanger',
}
const roads = [
  recheck,
  report('2', 'an acceptance defect is submitted', 'POST /lineReYs/saveOfflineDanger'),
  report('1', 'an acceptance defect is only saved', 'POST /lineReYs/saveDangerous'),
]

walkRoads(roads)
