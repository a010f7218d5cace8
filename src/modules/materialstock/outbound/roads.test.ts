import { code, issue, labelText, stock, unitByCode } from '../../../../demo/materials/stock'
import { client, shownScreen } from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import { type Road, walkRoads } from '../../../../test/roads'
import { inDoubt } from '@/kit/saving/attempts'
import { cargoCkCtrl, materialCkCtrl, subCkCtrl } from './byLine'
import type { OutboundScreen } from './outbound'
import { quickCkCtrl, quickCkListCtrl } from './quick'

const line = (no: number, materialId: string, pNum: number) => ({
  item: {
    requisitionid: 'ly-5',
    requisitionInfoId: `ly-5-${no}`,
    materialId,
    maaId: `maa-ly-5-${no}`,
    wId: 'area-1',
    pNum,
    ckswdParams: { id: 'ly-5' },
  },
})
type Way = Pick<Road<OutboundScreen>, 'name' | 'open' | 'record' | 'state' | 'isDone' | 'untold'>
const road = (serial: number, entries: object, way: Way): Road<OutboundScreen> => ({
  as: 'tianjing',
  async fill({ state, scan }) {
    client.script['BarcodeScanner scan'] = { text: labelText(serial) }
    if (state.saveCheck) await scan()
    Object.assign(state.entries, entries)
  },
  save: ({ save }) => save(),
  single: true,
  ...way,
})
/** Refused or not, the form leads to the list of what has left in a hurry: the user sees it there. */
const isListed = () =>
  shownScreen()?.name === 'quickCkList' &&
  stock(client.world).issues.some(one => !one.rId) &&
  !inDoubt('outbound').length
const begun = new WeakSet<object>()

const roads: Road<any>[] = [
  road(
    11,
    {},
    {
      name: 'an item is issued',
      state: 'materialCk',
      open: () => materialCkCtrl(line(1, 'wz-clamp', 1)),
      record: 'POST /MeterialCKrecord/saveCkRecord',
    },
  ),
  road(
    2,
    { ckNum: '2' },
    {
      name: 'dampers are issued from a cargo space',
      state: 'cargoCk',
      open: () => cargoCkCtrl(line(2, 'wz-damper', 2)),
      record: 'POST /MeterialCKrecord/saveCkRecordByCargo',
      untold: 'who has issued what the line lacks no more',
    },
  ),
  road(
    21,
    {},
    {
      name: 'bolts are issued',
      state: 'subCk',
      open: () => subCkCtrl(line(3, 'wz-bolts', 12)),
      record: 'POST /MeterialCKrecord/saveSubMaterialRk',
      untold: 'who has taken what a box holds no more',
    },
  ),
  road(
    11,
    {},
    {
      name: 'an item leaves in a hurry',
      open: () => quickCkCtrl({ item: { type: 0 } }),
      record: 'POST /MeterialCKrecord/saveQuickCkRecord',
      isDone: isListed,
    },
  ),
  road(
    21,
    { rkNum: '3' },
    {
      name: 'bolts leave in a hurry',
      open: () => quickCkCtrl({ item: { type: 1 } }),
      record: 'POST /MeterialCKrecord/saveQuickCkRecord',
      untold: 'who has taken what a box holds no more',
      isDone: isListed,
    },
  ),
  {
    name: 'what has left in a hurry is applied for',
    as: 'tianjing',
    open() {
      const { world } = client
      if (!begun.has(world)) issue(world, unitByCode(world, code(11).id)!, { operater: 'u-tianjing' })
      begun.add(world)
      return quickCkListCtrl()
    },
    fill: () => {},
    save: ctrl => tapButton(ctrl.buttons(), '生成申请单'),
    isDone: ({ rows, list }) => !rows.length && !list.failed,
    record: 'GET /MeterialCKrecord/saveQuickApply',
    single: true,
  },
]

walkRoads(roads)
