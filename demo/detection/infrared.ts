/*
 * Builds the same four answers, find, form, save and delete, for infrared and for X-ray detections
 * from one table. `answersOf` runs once for each row while the module loads; it registers that
 * row's first records and returns answers whose paths contain its `family`. The records of both
 * lie in the shared detection store, told apart by `code`. A new kind of this sort needs a row,
 * not new answers.
 */
import type { Spot } from '@/modules/detection/infrared/kinds'
import { type Answers, no, page, yes } from '../answers'
import { fits, lineOf, teamOf } from '../ledger/crossings'
import { addMenus } from '../menus'
import { dict, extendWorld, labelOf, type World } from '../world'
import { inLibrary } from './problems'
import { decoded, deleted, lacking, mayDelete, now, placeNames } from './saves'
import { daysAgo, detectionsOf, inDays, keepDetection, seedDetections } from './store'

addMenus('检测', 1014, ['红外测温', 'infraredList'], ['X光检测', 'xRayList'])
extendWorld(({ dictionaries }) => {
  Object.assign(dictionaries, {
    JC_RESULT: dict('1:正常', '2:一般缺陷', '3:严重缺陷', '4:危急缺陷'),
    xray_result: dict('1:合格', '2:不合格'),
  })
})

type Stored = Spot & Record<'id' | 'towerId' | 'officeId' | 'detectDateStr', string>
/**
 * Normal and surrounding temperature are fixed at 24 and 20. For 61 the difference is "37.0" and
 * the relative one 37 / 41 = "0.9024". A detectTemp of 20 would divide by zero.
 */
const heat = (detectTemp: number, conclusion: string) => ({
  detectPart: '耐张线夹',
  environmentTemp: '20',
  normalTemperature: '24',
  detectTemp: String(detectTemp),
  tempDiff: (detectTemp - 24).toFixed(1),
  relativeTempDiff: ((detectTemp - 24) / (detectTemp - 20)).toFixed(4),
  radiationCoefficient: '0.9',
  conclusion,
})
/**
 * `as const` keeps the codes and member names literal, so that `record[people]` and `code` can be
 * checked by type. `people` names the member that holds the testers' ids, joined by commas.
 */
const families = [
  {
    code: 'HWJC',
    family: 'Infrared',
    people: 'detectUserId',
    conclusions: 'JC_RESULT',
    required: 'detectPart environmentTemp normalTemperature detectTemp radiationCoefficient',
    /** The texts in which "%" has been written as "%25" before they were encoded. */
    escaped: 'implementationUnit remarks',
    seeded: [heat(25, '1'), heat(61, '3'), heat(24.5, '1')],
  },
  {
    code: 'XGJC',
    family: 'XRay',
    people: 'userId',
    conclusions: 'xray_result',
    required: 'subConductor',
    escaped: 'implementationUnit abnormalDescription',
    seeded: [
      { subConductor: '1', conclusion: '1' },
      { subConductor: '3', conclusion: '2', abnormalDescription: '钢锚凹槽漏压一处' },
    ],
  },
] as const

function answersOf({
  code,
  family,
  people,
  conclusions,
  required,
  escaped,
  seeded,
}: (typeof families)[number]): Answers {
  // A detection has one user, so the first of the testers stands for it. Whatever conclusion is
  // not "1" counts as failed, for infrared thus "2", "3" and "4".
  const asDetection = (record: Stored) => ({
    id: record.id,
    code,
    towerId: record.towerId,
    userId: record[people]!.split(',')[0],
    officeId: record.officeId,
    day: record.detectDateStr.slice(0, 10),
    failed: record.conclusion !== '1',
    record,
  })
  seedDetections(() =>
    seeded.map((found, at) => {
      const who = {
        [people]: 'u-liwei,u-wangfang',
        companyId: 'c-jn',
        officeId: 'o-1',
        implementationUnit: '输电运检室',
      }
      // Gives l-qd-032, l-qd-039 and l-qd-046. The fixed "0" suits numbers of two digits, which
      // holds up to the tenth record.
      const where = { towerId: `l-qd-0${32 + at * 7}`, sizeSide: '大号侧', phase: '01' }
      return asDetection({ id: `${code}-${at}`, detectDateStr: daysAgo(2 + at * 6), ...who, ...where, ...found })
    }),
  )
  // Returns copies with names, so changing a row does not change the store. `isTtsh` is made here
  // from `towerTtId`, which is why the search must filter these rows and not the bare records.
  const stored = (world: World) =>
    detectionsOf<Stored>(world, code).map(({ record }) => ({
      ...record,
      ...placeNames(world, record.towerId),
      officeName: teamOf(record.officeId)?.name,
      lineTtName: lineOf(world, record.lineTtId)?.name,
      towerTtNo: world.tower(record.towerTtId ?? '')?.towerNo,
      isTtsh: record.towerTtId ? '1' : '0',
      conclusionName: labelOf(world, conclusions, record.conclusion),
    }))

  return {
    [`POST /detect/find${family}sPage`]: (asked, world, { user }) => {
      const found = stored(world)
        .filter(row => fits(row, asked, 'lineId', 'officeId', 'towerId', 'conclusion', 'voltageGrade', 'isTtsh'))
        .filter(row => !asked[people] || row[people]!.split(',').includes(asked[people]))
        .filter(row => inDays(row.detectDateStr.slice(0, 10), asked.startDateStr, asked.endDateStr))
      return { ...page(found, asked.pageNo, asked.pageSize), flag: mayDelete(user) ? '' : 'deleteFalse' }
    },
    [`POST /detect/formFor${family}`]: ({ id }, world) => {
      const record = stored(world).find(one => one.id === id)
      return record ? yes(record) : no('记录不存在')
    },
    [`POST /detect/save${family}`]: (sent, world) => {
      const refusal = lacking(
        sent,
        `officeId implementationUnit lineId towerId sizeSide phase conclusion ${people} ${required}`,
      )
      if (refusal) return refusal
      // The inner call undoes the extra encoding and the outer one the "%25": "5%2525" becomes
      // "5%25" and then "5%". Texts missing from this kind's `escaped` are decoded once.
      const values: Spot = decoded(decoded(sent, 'implementationUnit abnormalDescription remarks'), escaped)
      const id = sent.id || world.newId()
      // The present time is a default that a sent date replaces. The id comes last, over a blank
      // one from the form.
      const kept = asDetection({ detectDateStr: now(), ...values, id } as Stored)
      keepDetection(world, kept)
      // A passed record answers "1" at once, so it is not offered to the problem library; a failed
      // one depends on whether the library has it.
      return { ...yes(id, '1'), params: kept.failed ? inLibrary(world, id) : '1' }
    },
    [`POST /detect/delete${family}`]: ({ id }, world) => deleted(world, id),
  }
}

export const answers: Answers = {
  ...Object.assign({}, ...families.map(answersOf)),
  'GET /detect/getTsshInfo': ({ id }, world) => {
    // `ttshIds` is looked up whole, as one id. A tower without such a partner, or an unknown one,
    // gives an empty object.
    const other = world.tower(world.tower(id)?.ttshIds ?? '')
    return { t: other ? placeNames(world, other.id) : {} }
  },
}
