import { code } from '../../../demo/materials/stock'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const keeper = 'tianjing'
const user = 'zhaolei'
const entry = { id: 'ly-5', materialCode: 'LYCB20260005', provideStatus: '01' }
const line = (no: number, materialId: string, pNum: number) => ({
  as: keeper,
  params: {
    item: {
      requisitionid: entry.id,
      requisitionInfoId: `ly-5-${no}`,
      maaId: `maa-ly-5-${no}`,
      wId: 'area-1',
      materialId,
      pNum,
      ckswdParams: entry,
    },
  },
})
const rksqInfo = {
  rId: 'rk-1',
  mId: 'wz-bolts',
  materialName: '防盗螺栓',
  typeName: '金具',
  materialInfo: { brand: '岱东紧固件', specification: 'M16×45' },
  rNum: 70,
  pNum: 0,
}
const clamp = { id: 'wz-clamp', materialName: '悬垂线夹', mcrId: 'mcr-1', mcrDFlag: 1, mcrMFlag: '010' }
const tool = { id: 'wz-belt', mcrId: 'mcr-17', materialName: '全身式安全带', mdName: 'BM2026030100027' }

export const samples: Samples<typeof screens> = {
  ckgllb: { as: keeper },
  cksqdmx: { as: keeper, params: { item: { item: entry } } },
  materialCk: line(1, 'wz-clamp', 1),
  cargoCk: line(2, 'wz-damper', 2),
  subCk: line(3, 'wz-bolts', 12),
  quickCk: { params: { item: { type: 1 } } },

  rkgllb: { as: keeper },
  rksqdmx: { as: keeper, params: { item: { id: 'rk-1' } } },
  subRk: { as: keeper, params: { item: { rksqInfo } } },
  wuziruku: { as: keeper, params: { rkType: '05', wzwxrkList: [{ mdName: 'BM2026030100036' }] } },
  chooseHuowei: { as: keeper, params: { mIds: ['wz-clamp', 'wz-damper'], rkType: '01' } },
  rkSq: { as: keeper, params: { item: { id: 'rk-1', remark: '春检备品' } } },
  bfrk: { as: keeper },
  sskc: { as: keeper },

  scanBind: { as: keeper, params: { qrCode: 'free', qrCodeName: 'BM2026030100041', materialId: null } },
  materialInfo: { as: keeper, params: { item: { ...clamp, qrCodeName: 'BM2026030100011' } } },
  cargoInfo: { as: keeper, params: { item: { id: 'cs-2', csName: 'A-1-2' } } },

  dhys: { as: keeper },
  dhysAdd: { as: keeper },
  dhysInfo: { as: keeper, params: { item: 'dhys-1' } },
  dhysSign: { as: keeper, params: { item: { id: 'dhys-1', pFlag: '02' } } },
  scanVisualInspectionInfo: { as: keeper },
  materialVisualInspectionInfo: { as: keeper, params: { item: tool } },
  damageHandleList: { as: 'sunhao' },
  damageHandleForm: { as: 'sunhao', params: { item: { id: 'damage-1' } } },
  materialSign: { as: 'sunhao', params: { item: 'damage-1,MATERIAL_DAMAGE_HANDLE', pFlag: '02' } },

  signLyList: { as: user },
  signLyDetail: {
    as: user,
    params: { item: { id: 'ly-3', materialCode: 'LYCB20260003', rootName: '泰泉I线更换线夹', signStatus: '02' } },
  },
  qswzlb: { as: user },
  qslz: { as: user, params: { item: code(35).id, twoCodeName: code(35).name } },
  userRegister: { as: user },
  holdMaterial: { as: user },
  subReturn: { as: user },
}
