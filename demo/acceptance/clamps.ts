/*
 * Keeps the crimping measurements of line fittings, four kinds that share code "4" and are told
 * apart by status. The samples of the first day get their names while they are seeded; saves and
 * uploads go through the shared store, whose listener adds the same names here. Both ways in check
 * the members that the status requires, and both accept only a span as the place.
 */
import { type Answers, no } from '../answers'
import { addMenus } from '../menus'
import { dict, extendWorld, labelOf, type World } from '../world'
import {
  hoursAgo,
  inDefects,
  listOf,
  type Measured,
  named,
  saveOf,
  seedMeasurements,
  uploadOf,
  whenMeasured,
} from './measurements'
import { newSpans, spanOf } from './newLine'

addMenus(
  '验收测量',
  1120,
  ['导线耐张线夹', 'tubeLine'],
  ['导线接续管', 'tubeLinexj'],
  ['地线耐张线夹', 'tubeLinedn'],
  ['地线接续管', 'tubeLinedj'],
)
extendWorld(({ dictionaries }) => {
  dictionaries.install_phase_type = dict('0:A相', '1:B相', '2:C相', '3:左地线', '10:右地线')
  dictionaries.install_line_type = dict('zx:左线', 'yx:右线', 'dh:大号侧', 'xh:小号侧')
  dictionaries.ysxl_seat = dict('1:大号侧', '2:小号侧')
})

inDefects[4] = ['tubeLineList', '压接尺寸']

type Row = Record<string, string>
/**
 * A failure is isQualified "2"; a row without that member, like the sample of status "4", counts
 * as passed.
 */
const fitting = (world: World, row: Row) => named(world, '4', row, row.isQualified === '2', row.testingPersonnel)
/**
 * Writes into the stored record itself, so it can run again after a later save has replaced the
 * record.
 */
const withNames = (world: World, { record, userId }: Measured) =>
  Object.assign(record, {
    phaseName: labelOf(world, 'install_phase_type', record.installPhase),
    testingPersonnelName: world.person(userId)?.empName,
  })

const conductor = { installPhase: '0', oppositeCrimping: '34.6', isQualified: '1' }
const firstDay: Row[] = [
  { status: '1', ...conductor, seat: '1', weldingSize: '34.9', isQualified: '2' },
  { status: '1', ...conductor, seat: '2', weldingSize: '34.4' },
  { status: '2', ...conductor, installLine: 'zx', spacerDistance: '86.5', weldingSize: '34.6' },
  {
    status: '3',
    installPhase: '3',
    installLine: 'dh',
    oppositeCrimping: '15.7',
    weldingSize: '15.5',
    isQualified: '1',
  },
  { status: '4', installPhase: '10', spacerDistance: '42.25' },
]
seedMeasurements(world =>
  firstDay.map((row, index) => {
    const made = { id: `tube-${index + 1}`, testingPersonnel: 'u-yangfan', inspectionDate: hoursAgo(12 - index) }
    // The sample at an index lies in the new span at that index, so there must be at least as many
    // new spans as rows in firstDay.
    const one = fitting(world, { ...row, ...made, towerId: newSpans(world)[index].id })
    // Seeding does not pass through keep, so the listener below is never told of these records.
    withNames(world, one)
    return one
  }),
)

const required: Row = {
  1: 'oppositeCrimping isQualified',
  2: 'oppositeCrimping isQualified',
  3: 'installLine weldingSize oppositeCrimping isQualified',
  4: 'spacerDistance',
}
const everyKind = 'lineId towerId installPhase testingPersonnel'

whenMeasured((world, one) => {
  if (one.guage === '4') withNames(world, one)
})

export const answers: Answers = {
  'POST /olvuTubeLine/list': listOf('4', (record, { status }) => record.status === status),
  'POST /olvuTubeLine/save'(sent, world, call) {
    // The shared save would take a tower's id as well, so the span is checked here first. A status
    // without an entry in required is refused too.
    if (!required[sent.status] || !spanOf(world, sent.towerId)) return no('保存失败，类型或档号不存在')
    const failed = ({ isQualified }: Row) => isQualified === '2'
    const save = saveOf({
      guage: '4',
      required: `${everyKind} ${required[sent.status]}`,
      time: 'inspectionDate',
      failed,
    })
    return save(sent, world, call)
  },
  'POST /olvuTubeLine/uploadTubLineRecord': uploadOf(({ tubLineList }, world) =>
    tubLineList?.map((sent: Row) => {
      // a phone sends `weldingSize` as "weldingSizeStr", and the other sizes likewise
      const row = Object.fromEntries(
        Object.entries(sent).map(([key, value]) => [key.replace(/^((welding|opposite).*)Str$/, '$1'), value]),
      )
      const whole = required[row.status] && `${everyKind} ${required[row.status]}`.split(' ').every(key => row[key])
      // A single false makes uploadOf refuse the whole batch.
      return !!whole && !!spanOf(world, row.towerId) && fitting(world, row)
    }),
  ),
}
