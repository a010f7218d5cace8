import { answers, arrivals, damages } from '../../../../demo/materials/arrivals'
import { labelText, materialOf } from '../../../../demo/materials/stock'
import type { World } from '../../../../demo/world'
import { client } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { enterInto } from '@/kit/form/entries'
import { damageHandleFormCtrl } from './damageHandleForm'
import { dhysAddCtrl } from './dhysAdd'
import { dhysSignCtrl } from './dhysSign'
import { materialSignCtrl } from './materialSign'
import { materialVisualInspectionInfoCtrl } from './materialVisualInspectionInfo'
import type { Arrival } from './requests'

const png = 'data:image/png;base64,AAAA'
const stored = (world: World) => arrivals(world).find(one => one.id === 'dhys-1')!
const listed = () =>
  (answers['POST /Material/infoDhys']({ id: 'dhys-1' }, client.world, {} as never) as { t: Arrival }).t
const sampled = { pNum: '5', aNum: '5', jcResult: '外观完好' }

/** What the next one says already stays. */
const fillEmpty = (form: Record<string, unknown>, values: object) =>
  enterInto(form, Object.fromEntries(Object.entries(values).filter(([key]) => !form[key])))

road('a delivery is inspected', {
  as: 'tianjing',
  open: () => dhysAddCtrl(),
  fill: ({ form }) =>
    fillEmpty(form, {
      ...sampled,
      mCode: 'GB 6095',
      gsyId: 'gys-3',
      materialInfo: materialOf('wz-belt'),
      leader: '韩梅',
      rNum: '8',
      oTime: '2026-12-21 08:30',
    }),
  next: ({ form }) => enterInto(form, { materialInfo: materialOf('wz-detector'), rNum: '6' }),
  record: 'POST /Material/saveDhys',
})
road('an inspection is corrected', {
  as: 'tianjing',
  open: () => dhysAddCtrl({ ...listed(), bjFlag: false }),
  fill: ({ form }) => enterInto(form, sampled),
  record: 'POST /Material/saveDhys',
  single: true,
  meanwhile: world => Object.assign(stored(world), { leader: '钱进、孙立' }),
})
road('the inspector signs', {
  as: 'tianjing',
  state: 'dhysSign',
  open: () => dhysSignCtrl({ item: { id: 'dhys-1', pFlag: '02' } }),
  save: signing => signing.store!(png),
  record: 'POST /Material/dhysSignaSave',
  single: true,
})
road('the head of the department signs', {
  as: 'sunhao',
  open() {
    if (stored(client.world).pFlag === '01') stored(client.world).pFlag = '02'
    return dhysSignCtrl({ item: 'dhys-1' })
  },
  save: signing => signing.store!(png),
  record: 'POST /Material/dhysSignaSave1',
  overtakes: world => Object.assign(stored(world), { pFlag: '11', signPath1: '/2.png' }),
})
road('a damage is reported', {
  as: 'tianjing',
  open: () => damageHandleFormCtrl({}),
  async fill({ form, scan }) {
    client.script['BarcodeScanner scan'] = { text: labelText(27) }
    if (!form.mCId) await scan()
    fillEmpty(form, { shResult: '断裂', officeLeader: { id: 'u-sunhao' } })
  },
  next: ({ form }) => enterInto(form, { shResult: '锈蚀' }),
  record: 'POST /Material/saveDamageHandle',
  single: true,
})
road('a damage is judged', {
  as: 'sunhao',
  open: () => damageHandleFormCtrl({ item: { id: 'damage-1' } }),
  fill: ({ form }) => enterInto(form, { expertOpinion: '不可用', damageHandle: '报废', leader: { id: 'u-liuyang' } }),
  record: 'POST /Material/saveDamageHandle',
})
road('the judgement is signed', {
  as: 'sunhao',
  open() {
    const judged = { expertOpinion: '不可用', damageHandle: '报废', 'leader.id': 'u-liuyang' }
    Object.assign(
      damages(client.world).find(one => one.id === 'damage-1')!,
      judged,
    )
    return materialSignCtrl({ item: 'damage-1,MATERIAL_DAMAGE_HANDLE', pFlag: '02' })
  },
  save: signing => signing.store!(png),
  record: 'POST /Material/saveMaterialSign',
  single: true,
})
road('a tool is looked over', {
  as: 'tianjing',
  state: 'materialVisualInspectionInfo',
  open: () => materialVisualInspectionInfoCtrl({ id: 'wz-belt', materialName: '全身式安全带', mcrId: 'mcr-17' }),
  fill: ({ form }) => Object.assign(form, { jcResult: '合格', jcContent: '无破损' }),
  record: 'POST /Material/saveVisualInspection',
  untold: 'nobody lists the inspections',
})
