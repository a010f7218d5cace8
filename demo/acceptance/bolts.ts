/*
 * Keeps the bolt tightness measurements under code "8": it seeds five samples, then answers the
 * list and the save through the handlers of the shared store.
 */
import type { Answers } from '../answers'
import { addMenus } from '../menus'
import { hoursAgo, inDefects, listOf, named, saveOf, seedMeasurements } from './measurements'

addMenus('验收测量', 1100, ['螺栓紧固率', 'boltRate'])
inDefects[8] = ['boltRateList', '螺栓紧固率']

seedMeasurements(world =>
  ['98.5', '99', '95.2', '97', '100'].map((boltrate, index) => {
    const made = { id: `bolt-${index + 1}`, towerId: `l-ds-00${index + 1}`, inspectionDate: hoursAgo(50 - index * 11) }
    // The limit itself passes: "95.2" fails, while "97" does not.
    const failed = Number(boltrate) < 97
    const record = { ...made, boltrate, result: failed ? '2' : '1' }
    return named(world, '8', record, failed, index % 2 ? 'u-wangfang' : 'u-yangfan')
  }),
)

export const answers: Answers = {
  'POST /boltRate/list': listOf('8'),
  'POST /boltRate/save': saveOf({
    guage: '8',
    required: 'lineId towerId boltrate result examiner',
    time: 'inspectionDateStr',
    // The verdict is the one sent; the rate is not compared again here.
    failed: sent => sent.result === '2',
  }),
}
