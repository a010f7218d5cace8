import { code, issue, labelText, stock, unitByCode } from '../../../../demo/materials/stock'
import { client, shownScreen } from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import { road, type Road } from '../../../../test/roads'
import { inDoubt } from '@/kit/saving/inDoubt'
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
interface Issued extends Road<OutboundScreen> {
  /** The number of the label that he scans. */
  serial: number
  entries?: object
}
const issued = (name: string, { serial, entries, ...way }: Issued) =>
  road(name, {
    as: 'tianjing',
    async fill({ state, isLocked, scan }) {
      client.script['BarcodeScanner scan'] = { text: labelText(serial) }
      if (isLocked()) await scan()
      Object.assign(state.entries, entries)
    },
    single: true,
    ...way,
  })
/** Refused or not, the form leads to the list of what has left in a hurry: the user sees it there. */
const isListed = () =>
  // who has come for it from the home is back there
  ['quickCkList', 'index'].includes(shownScreen()?.name ?? '') &&
  stock(client.world).issues.some(one => !one.rId) &&
  !inDoubt('outbound').length
const begun = new WeakSet<object>()

issued('an item is issued', {
  serial: 11,
  state: 'materialCk',
  open: () => materialCkCtrl(line(1, 'wz-clamp', 1)),
  record: 'POST /MeterialCKrecord/saveCkRecord',
})
issued('dampers are issued from a cargo space', {
  serial: 2,
  entries: { ckNum: '2' },
  state: 'cargoCk',
  open: () => cargoCkCtrl(line(2, 'wz-damper', 2)),
  record: 'POST /MeterialCKrecord/saveCkRecordByCargo',
  untold: 'who has issued what the line lacks no more',
})
issued('bolts are issued', {
  serial: 21,
  state: 'subCk',
  open: () => subCkCtrl(line(3, 'wz-bolts', 12)),
  record: 'POST /MeterialCKrecord/saveSubMaterialRk',
  untold: 'who has taken what a box holds no more',
})
issued('an item leaves in a hurry', {
  serial: 11,
  open: () => quickCkCtrl({ item: { type: 0 } }),
  record: 'POST /MeterialCKrecord/saveQuickCkRecord',
  isDone: isListed,
})
issued('bolts leave in a hurry', {
  serial: 21,
  entries: { rkNum: '3' },
  open: () => quickCkCtrl({ item: { type: 1 } }),
  record: 'POST /MeterialCKrecord/saveQuickCkRecord',
  untold: 'who has taken what a box holds no more',
  isDone: isListed,
})
road('what has left in a hurry is applied for', {
  as: 'tianjing',
  open() {
    const { world } = client
    if (!begun.has(world)) issue(world, unitByCode(world, code(11).id)!, { operater: 'u-tianjing' })
    begun.add(world)
    return quickCkListCtrl()
  },
  save: ctrl => tapButton(ctrl.buttons(), '生成申请单'),
  isDone: ({ rows, list }) => !rows.length && !list.failed,
  record: 'GET /MeterialCKrecord/saveQuickApply',
  single: true,
})
