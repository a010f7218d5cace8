import { enterInto } from '@/kit/form/entries'
import { labelText } from '../../../demo/materials/stock'
import { client, settled } from '../../../test/client'
import { keptForm, type } from '../../../test/forms'
import { damageHandleFormCtrl } from './arrivals/damageHandleForm'
import { dhysAddCtrl } from './arrivals/dhysAdd'
import { signLyDetailCtrl } from './holdings/signLyDetail'
import { userRegisterCtrl } from './holdings/userRegister'
import { rkSqCtrl } from './inbound/rkSq'
import { scanBatchCtrl } from './labels/binding'
import { cargoBatchCtrl } from './labels/cargoBatch'
import { cargoSpaceCtrl } from './labels/cargoSpace'

/** The user shows these labels to the scanner, and then closes it. */
function showLabels(...serials: number[]) {
  client.script['BarcodeScanner scan'] = () => ({ text: serials.length ? labelText(serials.shift()!) : '' })
}

keptForm('an acceptance of goods', {
  as: 'tianjing',
  state: 'dhysAdd',
  open: () => dhysAddCtrl(),
  fill: ({ fields, form: record }) => type(fields(), record, { leader: '王强', rNum: '12.5' }),
  entered: ({ form: record }) => [record.leader, record.rNum],
})
keptForm('labels for a material that was chosen by its names', {
  as: 'tianjing',
  state: 'scanBatch',
  open: scanBatchCtrl,
  async fill({ scan, form: { typeInput, nameInput } }) {
    showLabels(41)
    await scan()
    for (const [input, name] of [
      [typeInput, '金具'],
      [nameInput, '防振锤'],
    ] as const) {
      input.type(name)
      input.blur()
      await settled()
    }
  },
  entered: ({ list, saveCheck, form: { nameInput, state } }) => [
    list.data,
    saveCheck(),
    nameInput.state.text,
    state.Onedata?.materialName,
  ],
})
keptForm('labels for a row of a shelf', {
  as: 'tianjing',
  state: 'cargoBatch',
  open: cargoBatchCtrl,
  fill: ({ codes }) => void codes.push({ id: 'c-1', name: 'BM1' }),
  entered: ({ codes }) => [...codes],
})
keptForm('a label for a new cargo space', {
  as: 'tianjing',
  state: 'cargoSpace',
  open: cargoSpaceCtrl,
  async fill({ saoma, place, placeFields, state }) {
    showLabels(41)
    await saoma()
    for (const [at, id] of ['area-1', 'shelf-1'].entries()) {
      const field = placeFields()[at]
      place[field.key] = id
      await field.changed!(place)
      await settled()
    }
    state.Onedata.csName = 'A-3-1'
  },
  entered: ({ state, place, placeFields, readonly }) => [
    state.qrCode,
    place,
    placeFields().map(({ items }) => items),
    state.Onedata.csName,
    readonly(),
  ],
})
keptForm('a receipt of materials', {
  as: 'tianjing',
  state: 'rkSq',
  open: () => rkSqCtrl(),
  fill: ({ form: record }) =>
    enterInto(record, { materialLists: [{ mId: 'wz-clamp', infoName: '悬垂线夹', rNum: '5' }] }),
  entered: ({ form: record }) => record.materialLists,
})
keptForm('a damaged item', {
  as: 'tianjing',
  state: 'damageHandleForm',
  open: () => damageHandleFormCtrl({}),
  async fill({ scan }) {
    showLabels(11)
    await scan()
  },
  entered: ({ form: record }) => [record.mCId, record.materialInfo?.mdName],
})
keptForm('a signature for what the store has issued', {
  as: 'zhaolei',
  state: 'signLyDetail',
  params: { item: { id: 'ly-3' } },
  open: () => signLyDetailCtrl('ly-3'),
  fill: ({ signature }) => void (signature.value = '/sign/1.png'),
  entered: ({ signature }) => signature.value,
})
keptForm('where an item was used', {
  as: 'zhaolei',
  state: 'userRegister',
  open: () => userRegisterCtrl(),
  async fill({ scan, shown }) {
    showLabels(31)
    await scan()
    enterInto(shown.pageData, { remark: '更换' })
  },
  entered: ({ shown }) => [shown.material?.mcrId, shown.possible, shown.pageData.remark],
})
