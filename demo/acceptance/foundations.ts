/*
 * Keeps foundation checks under code "F", with measured values for four legs beside the design
 * values they are held against. It seeds one sound foundation and one with a thin column, passes
 * list and save to the shared store, and serves the design of a tower by itself.
 */
import type { Answers } from '../answers'
import { addMenus } from '../menus'
import { hoursAgo, inDefects, listOf, named, saveOf, seedMeasurements } from './measurements'
import { newTowers } from './newLine'

addMenus('验收测量', 1140, ['基础检查', 'basicInspect'])
inDefects.F = ['basicInspectList', '基础检查']

/** The same values for each leg, whose letter stands in the names for "#". */
const atEachLeg = (values: Record<string, string | number>) =>
  Object.fromEntries([...'abcd'].flatMap(leg => Object.entries(values).map(([key, is]) => [key.replace('#', leg), is])))

/**
 * The leg's letter replaces "#", so columnSection#2 becomes columnSectiona2 to columnSectiond2.
 */
const design = {
  ...atEachLeg({ 'columnSection#': 800, 'columnSection#2': 800, 'anchorHeight#': 160 }),
  anchorSpacing: '260',
  djlsjjs: '260',
}
const sound = {
  ...atEachLeg({ 'columnSection#Rel': '802.50', 'columnSection#Rel2': '799', 'anchorHeight#Rel': '162' }),
  ...atEachLeg({ 'smallOpen#Rel': '259', 'smallOpen#Rel2': '259', 'centerOffset#': '4' }),
  columnSectionFlag: '1',
  anchorHeightFlag: '1',
  smallOpenFlag: '1',
  smallOpen2Flag: '1',
  centerOffsetFlag: '1',
  result: '1',
}
/**
 * Laid over the sound values, this changes leg b alone: 786 against a design of 800, which is 14
 * too little.
 */
const thin = { columnSectionbRel: '786', columnSectionFlag: '0', columnSectionType: 'B腿', result: '0' }

seedMeasurements(world =>
  [sound, { ...sound, ...thin }].map((values, index) => {
    const made = { id: `basic-${index + 1}`, towerId: `l-ds-00${index + 1}`, inspectionDate: hoursAgo(70 - index) }
    return named(world, 'F', { ...made, ...values }, values.result === '0', 'u-yangfan')
  }),
)

export const answers: Answers = {
  'POST /basicInspect/list': listOf('F'),
  'POST /basicInspect/save': saveOf({
    guage: 'F',
    required: 'lineId towerId result examiner',
    time: 'inspectionDate',
    // Failure is "0" here, unlike the bolts, where a result of "2" is the failure.
    failed: sent => sent.result === '0',
  }),
  // nobody has entered the design of the fourth tower
  'GET /basicInspect/getBasicEngineering': ({ lineId, towerId }, world) => ({
    t: newTowers(world).some(({ id, lineId: its }) => id === towerId && its === lineId && id !== 'l-ds-004')
      ? design
      : undefined,
  }),
}
