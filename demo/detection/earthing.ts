/*
 * Serves earth resistance through its three steps, measuring, retrofit and acceptance, which all
 * work on one record per measurement. Records lie in the shared detection store: `asDetection`
 * wraps them on the way in and `stored` unwraps them. `save` writes a measurement and `gzsave`
 * writes a later step over the same record, so a record moves between the lists as its values
 * change, not by being copied.
 */
import type { Earthing } from '@/modules/detection/earthing/requests'
import { type Answers, no, page, yes } from '../answers'
import { fits, teamOf } from '../ledger/crossings'
import { addMenus } from '../menus'
import { dict, extendWorld, labelOf, type World } from '../world'
import { inLibrary } from './problems'
import { decoded, lacking, mayDelete, placeNames } from './saves'
import { daysAgo, detectionsOf, dropDetection, inDays, keepDetection, seedDetections } from './store'

addMenus('检测', 1010, ['接地电阻', 'clresistanceList'])
addMenus('检修', 992, ['接地改造', 'gzresistanceList'])
addMenus('检测管理', 1085, ['接地验收', 'ysresistanceList'])
extendWorld(({ dictionaries }) => {
  // `labelOf` reads the first two of these for the names in a row. In JCGL_GAUGEFLAG "1" is the
  // failing value, on which `asDetection` and the second list rely.
  Object.assign(dictionaries, {
    JCGL_towerType: dict('1:单杆', '2:自立塔', '3:双杆', '4:拉线塔', '5:角钢塔', '6:钢管塔'),
    JCGL_INSTRUMENT: dict('1:ZC-8型摇表', '2:数字接地电阻仪', '3:钳形接地电阻仪'),
    JCGL_STANRANCESTATES: dict('1:延长接地射线', '2:增加接地极', '3:敷设降阻剂', '4:更换接地体'),
    JCGL_GAUGEFLAG: dict('0:合格', '1:不合格'),
  })
})

type Stored = Earthing & Record<'id' | 'towerId' | 'userId' | 'officeId' | 'examineTime', string>
/**
 * `day` and `failed` are worked out when the record is wrapped. A changed record must therefore be
 * wrapped again and kept, or both would still describe the old values.
 */
const asDetection = (record: Stored) => ({
  id: record.id,
  code: 'GPJDDZCL' as const,
  towerId: record.towerId,
  userId: record.userId,
  officeId: record.officeId,
  day: record.examineTime.slice(0, 10),
  failed: record.gaugeflag === '1',
  record,
})
/** The resistance that a tower was designed for; for every thirteenth the ledger has none. */
const designOf = (world: World, towerId: string) => {
  const orders = world.tower(towerId)?.orders ?? 0
  // The test for 13 comes first: orders 12 gives "15" (12 % 5 = 2), 14 gives "10", and 52 gives
  // none although 52 % 5 is 2. An unknown tower counts as 0 and has none either.
  return orders % 13 ? String(orders % 5 === 2 ? 15 : 10) : ''
}

/** Three that passed, two that wait for their retrofit, and one for its acceptance. */
const seeded: [towerId: string, ohms: number[], Partial<Stored>][] = [
  ['l-qd-011', [4.2, 4.5, 3.9, 4.4], {}],
  ['l-qd-012', [6.8, 7.1, 6.5, 7.4], {}],
  ['l-qd-014', [5.1, 9.6, 5.4, 8.8], { gaugeflag: '1' }],
  ['l-tq-031', [3.6, 3.8, 3.5, 3.9], {}],
  ['l-tq-033', [7.9, 8.2, 6.1, 7.7], { gaugeflag: '1' }],
  ['l-tq-036', [4.8, 5.2, 4.6, 5], { type: '2', states: '2', stantanceStates: '2' }],
]
seedDetections(world =>
  seeded.map(([towerId, ohms, more], index) => {
    // Four days lie between neighbours: the first is 3 days old, the sixth 23.
    const time = `${daysAgo(3 + index * 4)} 10:20:00`
    // Each reading makes two members, the measured value and that value times 1.5, the `jjxs` set
    // below: 4.2 becomes gaugeda "4.2" and gaugeda2 "6.30". There are letters for four readings.
    const readings = ohms.flatMap((value, at) => [
      [`gauged${'abcd'[at]}`, String(value)],
      [`gauged${'abcd'[at]}2`, (value * 1.5).toFixed(2)],
    ])
    const people = { userId: 'u-liwei', personId: 'u-wangfang', officeId: 'o-1' }
    const tower = { towerId, towerType: '5', isSameTower: '0', design: designOf(world, towerId) }
    const work = {
      type: '1',
      gaugeflag: '0',
      jjxs: '1.5',
      instrument: '2',
      weather: '晴',
      examineTime: time,
      createDate: time,
    }
    // `more` has to come last, since it replaces the type and gaugeflag that `work` sets for a
    // passed measurement.
    return asDetection({ id: `jd-${index}`, ...people, ...tower, ...work, ...Object.fromEntries(readings), ...more })
  }),
)

const stored = (world: World) => detectionsOf<Stored>(world, 'GPJDDZCL').map(one => one.record)
/**
 * Names are added on reading and not written back. The tower's values come after the record's and
 * replace them, and the towerId must belong to a known tower, because `placeNames` takes its
 * members without a check.
 */
const named = (world: World, record: Stored) => ({
  ...record,
  ...placeNames(world, record.towerId),
  officeName: teamOf(record.officeId)?.name,
  personName: world.person(record.personId ?? '')?.empName,
  isSameTowerName: labelOf(world, 'yes_no', record.isSameTower),
  towerTypeStr: labelOf(world, 'JCGL_towerType', record.towerType),
  instrumentStr: labelOf(world, 'JCGL_INSTRUMENT', record.instrument),
})
/** The list of each step: all that were measured, those that have failed last, and those retrofitted with success. */
const listedIn: Record<string, (record: Stored) => boolean> = {
  1: () => true,
  // Looks at the present flag alone, so a retrofit saved with gaugeflag "0" takes the record off
  // this list while it stays on the first.
  2: record => record.gaugeflag === '1',
  3: record => record.type === '2' && record.states === '2',
}
const texts = 'supperLineName remarks weather unit'

export const answers: Answers = {
  'GET /olvuDetectionClresistance/getDictByType': ({ dictType }, world) => ({ t: world.dictionaries[dictType] }),
  'GET /olvuDetectionClresistance/chooseLineCompany': ({ companyId, voltageGrade, lineName = '' }, world) => ({
    t: world.lines
      .filter(line => fits(line, { companyId, voltageGrade }, 'companyId', 'voltageGrade'))
      .filter(line => line.name.includes(decodeURI(lineName)))
      .map(({ id, name }) => ({ xlid: id, lineName: name })),
  }),
  'GET /olvuDetectionClresistance/chooseTowerCompany': ({ lineId }, world) => ({
    t: world.towers.filter(tower => tower.lineId === lineId).map(({ id, towerNo }) => ({ id, towerNo })),
  }),
  'GET /towerTaiZhang/getSjdz': ({ towerId }, world) => designOf(world, towerId),

  'POST /olvuDetectionClresistance/list': (asked, world, { user }) => {
    // Names come before the filters because lineId and voltageGrade are taken from the tower. A
    // step without a list finds nothing.
    const found = stored(world)
      .filter(listedIn[asked.type] ?? (() => false))
      .map(record => named(world, record))
      .filter(row =>
        fits(row, asked, 'lineId', 'officeId', 'userId', 'towerId', 'voltageGrade', 'isSameTower', 'gaugeflag'),
      )
      .filter(row => inDays(row.examineTime.slice(0, 10), asked.examineTimeStart, asked.examineTimeEnd))
    // The flag asks the same `mayDelete` as the delete answer, so what the page is told agrees
    // with what it may do.
    return { ...page(found, asked.pageNo, asked.pageSize), flag: mayDelete(user) ? 'deleteTrue' : 'deleteFalse' }
  },
  'POST /olvuDetectionClresistance/formForClresistance': ({ id }, world) => {
    const record = stored(world).find(one => one.id === id)
    return record ? yes(named(world, record)) : no('记录不存在')
  },
  'POST /olvuDetectionClresistance/save': (sent, world) => {
    const refusal = lacking(sent, 'towerId towerType jjxs gaugeflag officeId userId personId imagePath examineTime')
    if (refusal) return refusal
    const id = sent.id || world.newId()
    // Built from the form alone, with the id last so that a new one replaces a blank; `gzsave`
    // starts from the stored record instead.
    keepDetection(world, asDetection({ ...(decoded(sent, texts) as Earthing), id } as Stored))
    return { ...yes(id, '1'), params: inLibrary(world, id) }
  },
  'POST /olvuDetectionClresistance/gzsave': (sent, world) => {
    // With type "2" the measures taken, stantanceStates, are required as well.
    const refusal = lacking(
      sent,
      `type states gaugeflag jjxs officeId userId examineTimeStart${sent.type === '2' ? ' stantanceStates' : ''}`,
    )
    if (refusal) return refusal
    // This step does not make records: the measurement must be there already.
    const record = stored(world).find(one => one.id === sent.id)
    if (!record) return no('记录不存在')
    // The form's examineTimeStart becomes examineTime, from which `asDetection` takes the day, so
    // the detection moves to the date of this step.
    const times = { examineTime: sent.examineTimeStart, createDate: sent.createDateStr }
    // The old record lies at the bottom, so readings that this form does not send survive, while
    // its type, states and gaugeflag decide which lists the record is on next.
    keepDetection(world, asDetection({ ...record, ...decoded(sent, texts), ...times }))
    return yes(record.id, '1')
  },
  'POST /olvuDetectionClresistance/delete': ({ id }, world, { user }) =>
    mayDelete(user) && dropDetection(world, id) ? yes('删除成功', '1') : yes('该记录不能删除', '0'),
}
