/*
 * Answers the smaller requests of the equipment pages: type trees, fixed choices, uploads and the
 * check of a scanned code. Types, devices and locations are looked up in the stock, and nothing is
 * kept here but uploaded files.
 */
import { type Answers, no, replacing, yes } from '../answers'
import { keepUpload } from '../session/uploads'
import { deviceByCode, areaByCode, codeOf, modelOf, nodesBelow, topTypes } from './stock'

/**
 * Ids count from "1" in the order given, while `value` is the label itself, so reordering the
 * labels changes only the ids.
 */
const choices =
  (...labels: string[]) =>
  () =>
    yes(labels.map((label, at) => ({ id: String(at + 1), value: label, label })))
/** Keeps a file that belongs to no record yet. */
const stored: Answers[string] = (_asked, world, call) => keepUpload(world, call, 'equipment')
/**
 * Answers with the path and the file's own name, joined by a comma. It needs at least one file in
 * the call.
 */
const photo: Answers[string] = (asked, world, call) => `${stored(asked, world, call)},${call.files[0].name}`

export const answers: Answers = {
  'GET /getAppSetting': replacing(({ code }, _world, { origin }, replaced) =>
    code === 'platform_uavdate_url' ? yes({ value: `${origin}/static` }) : replaced(),
  ),
  'GET /uavMaterialApp/getMaterialTypeList': ({ category }) => yes(topTypes(category)),
  'GET /uavMaterialApp/getNextMaterialType': ({ pId }) => yes(nodesBelow(pId) ?? []),
  'POST /uavMaterialApp/getParentTypeName': ({ id }) => (modelOf(id) ? yes(modelOf(id)) : no('该型号不存在')),

  'POST /uavMaterialApp/queryWeatherList': choices('晴', '多云', '大风', '雨', '雪', '雾'),
  'POST /uavMaterialApp/getCostSource': choices('生产成本', '大修资金', '保险理赔'),

  'POST /uavMaterialApp/saveCkFile': photo,
  'POST /uavMaterialApp/saveYJFile': photo,
  'POST /uavMaterialApp/uploadPicFile': photo,
  'POST /uavMaterialApp/dataCenterUpload': stored,

  /** "0" in store, "1" no code of ours, "2" a storage location's, "3" a device outside, "4" bound to nothing. */
  'GET /uavMaterialApp/checkCodeByMaterial'({ id }, world) {
    if (!codeOf(id)) return { status: '1' }
    // Locations are tried before devices, so a location's code is never reported as bound to
    // nothing.
    if (areaByCode(world, id)) return { status: '2' }
    const device = deviceByCode(world, id)
    if (!device) return { status: '4' }
    return { status: device.state === 'stored' ? '0' : '3' }
  },
}
