/*
 * Answers the requests that follow an item once it has been issued: signing for a requisition,
 * passing a holding on, splitting its sub-materials, registering its use and giving sub-materials
 * back. The holdings sit in one list in `stock(world)`. None is removed here: a finished one gets
 * an `endUseTime`, and the handlers that change a holding first look for a live one. Lists leave
 * through `records`, which sorts them and has `transferRecord` join each holding with its unit,
 * holder, requisition and registered use.
 */
import { type Answers, no, replacing, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { dayOf } from './flow'
import { hold, type Holding, personCode, recordOf, spaceOf, stock, unitByCode, unitOf } from './stock'

addMenus(
  '物资申请',
  1205,
  ['签收物资', 'signLyList'],
  ['签收与流转', 'qswzlb'],
  ['使用登记', 'userRegister'],
  ['子物资归还', 'subReturn'],
)

/** Where a holding was used, by its id. */
const uses = part(() => new Map<string, object>())
/** Who signs for a requisition in its applicant's place, by its id. */
export const entrusted = part(() => new Map<string, string>())

/**
 * An unknown id and a holding that has ended both give undefined, so one check in the caller also
 * stops a holding from being passed on or used twice.
 */
const currentHolding = (world: World, id?: string) =>
  stock(world).holdings.find(holding => holding.id === id && !holding.endUseTime)
/**
 * The entry stays in the list for the history. Any non-empty `endUseTime` counts as ended.
 */
function end(holding: Holding) {
  holding.endUseTime = dayOf(Date.now())
}

/**
 * The registered use is spread after the holding, and the computed fields after both, so later
 * keys win where names meet. The unit and the holder must exist, as reading their fields would
 * throw otherwise.
 */
function transferRecord(world: World, holding: Holding) {
  const { issues, requisitions } = stock(world)
  const unit = unitOf(world, holding.mcrId)!
  const holder = world.person(holding.cUser)!
  // A holding does not name its requisition. The path runs from `ckId` to the issue and from its
  // `rId` to the requisition, so a quick outbound that nobody has applied for has no `rootName`.
  const rId = issues.find(issue => issue.id === holding.ckId)?.rId
  return {
    ...holding,
    ...uses(world).get(holding.id),
    cUserName: holder.empName,
    enname: holder.roles.map(role => role.enname).join(','),
    haveSub: holding.sMNum ? 1 : 0,
    subDetail: holding.sMNum && { id: `sub-${holding.id}`, sMNum: holding.sMNum },
    materialInfo: { ...recordOf(world, unit), mcdFlag: unit.mcrDFlag === 5 ? 5 : 1 },
    rootName: requisitions.find(requisition => requisition.id === rId)?.rootName,
    pDate: unit.pDate && `${dayOf(unit.pDate)} 00:00:00`,
  }
}
/** The asker's current holdings come first, then those of others, and last those that have ended. */
function records(world: World, holdings: Holding[], asker?: string) {
  const rank = ({ endUseTime, cUser }: Holding) => {
    // This test comes first so that the asker's own ended holdings also rank 2 and not 0.
    if (endUseTime) return 2
    return cUser === asker ? 0 : 1
  }
  // `toSorted` leaves the stored list as it is and is stable, so holdings of one rank keep their
  // stored order. With no asker, the live ones all rank 1.
  return holdings.toSorted((a, b) => rank(a) - rank(b)).map(holding => transferRecord(world, holding))
}

/**
 * The code of each person is computed and compared with the scanned text, so the text itself is
 * never taken apart.
 */
function validateQrCode({ resStr }: Record<string, string>, world: World) {
  const person = world.people.find(one => personCode(one.id) === resStr)
  return person ? yes({ empId: person.id }) : { status: '1' }
}

export const answers: Answers = {
  'GET /User/validateQrCode': validateQrCode,
  'GET /user/validateQrCode': validateQrCode,
  'GET /Material/getUserInfo'({ id }, world) {
    const person = world.person(id)
    return person ? yes({ id, empName: person.empName, enname: person.roleEname }) : { status: '1' }
  },

  'GET /Material/materidalLzYqsList'({ twoCodeId, cUser, haveSub, currentPage, pageNum }, world) {
    const { holdings } = stock(world)
    const mcrId = unitByCode(world, twoCodeId)?.mcrId
    // A scanned code asks for the item's whole history: ended holdings are included, and `cUser`,
    // `haveSub` and the paging are ignored. An unknown code leaves `mcrId` undefined, which
    // matches no holding.
    if (twoCodeId)
      return yes(
        records(
          world,
          holdings.filter(holding => holding.mcrId === mcrId),
        ),
      )
    const held = holdings.filter(
      holding => holding.cUser === cUser && !holding.endUseTime && (!haveSub || holding.sMNum),
    )
    const list = records(world, held)
    // The shape depends on the paging: with `currentPage` the answer is a bare array, without it
    // an object with `list`. Page 2 of 10 takes the entries 10 to 19, counted from 0.
    return yes(currentPage ? list.slice((+currentPage - 1) * +pageNum, +currentPage * +pageNum) : { list })
  },
  'GET /Material/findLzList': ({ mcrId, ckId }, world, { user }) =>
    yes(
      records(
        world,
        stock(world).holdings.filter(holding => holding.mcrId === mcrId && holding.ckId === ckId),
        user?.id,
      ),
    ),
  'GET /Material/saveMateridalLzYqs'({ id, ckId, cUser }, world) {
    const holding = currentHolding(world, id)
    // The outbound must match too, so a request that names another `ckId` than the holding's is
    // refused like one for an ended holding or an unknown receiver.
    if (!holding || holding.ckId !== ckId || !world.person(cUser)) return no('该物资已被流转', '1')
    // The copy must be made before `end` runs. In the other order it would carry the `endUseTime`
    // along and the receiver would hold something already ended.
    stock(world).holdings.push({ ...holding, id: world.newId(), cUser })
    end(holding)
    return yes(true)
  },
  'GET /Material/splitSubMaterial'({ id, splitNum }, world) {
    const holding = currentHolding(world, id)
    // Something must stay behind: of 10, a split of 1 to 9 passes and 10 is refused. The negated
    // comparison also refuses text that is no number, because NaN fails both tests.
    if (!holding?.sMNum || !(+splitNum >= 1 && +splitNum < holding.sMNum)) return { status: '1' }
    holding.sMNum -= +splitNum
    // The sum stays the same: 4 split from 10 leaves 6 here and 4 in a new holding with the same
    // `ckId` and `cUser`. `saveUseInfo` relies on these two to find the parts again.
    stock(world).holdings.push({ ...holding, id: world.newId(), sMNum: +splitNum })
    return yes(true)
  },

  'GET /Material/getLineList': (_asked, world) => yes(world.lines.map(({ id, name }) => ({ id, name }))),
  'GET /Material/getTowerList': (asked, world) =>
    yes(world.lines.find(line => line.id === asked['line.id'])?.towers.map(({ id, towerName }) => ({ id, towerName }))),
  'GET /Material/saveUseInfo'({ id, smNum, useLine, useTower, useRegistrant, remark }, world) {
    const named = currentHolding(world, id)
    const line = world.lines.find(one => one.id === useLine)
    const tower = world.tower(useTower)
    if (!named || !line || !tower || !useRegistrant) return { status: '1' }
    // a quantity that was split lies in several holdings of one outbound
    const meant = ({ ckId, cUser, sMNum, endUseTime }: Holding) =>
      ckId === named.ckId && cUser === named.cUser && sMNum === +smNum && !endUseTime
    // If 10 was split into 6 and 4 and `smNum` is 4, the holding of 4 ends even when the id names
    // the one of 6. A holding without `sMNum` equals no number, so a whole item falls back to the
    // named one.
    const holding = stock(world).holdings.find(meant) ?? named
    end(holding)
    holding.registrant = useRegistrant
    // Stored under the id of the holding that was ended, which may differ from the one asked for.
    // `transferRecord` reads it back by that id.
    uses(world).set(holding.id, { useLine, useLineName: line.name, useTower, useTowerName: tower.towerName, remark })
    // Only a whole item changes its unit. Sub-materials are a part of theirs, and the rest may
    // still be in store or with others.
    if (!holding.sMNum) Object.assign(unitOf(world, holding.mcrId)!, { useFlag: '05', mcrDFlag: 5 })
    return yes(true)
  },
  'POST /Material/saveSubMaterial': replacing(
    ({ mCId, sMNum, rkType, 'subDetail.lzId': lzId }, world, _call, replaced) => {
      // Without a holding id this is no return, and the request goes on to the replaced handler.
      // The receipts also answer this path.
      if (!lzId) return replaced()
      const [holding, unit] = [currentHolding(world, lzId), unitOf(world, mCId)]
      // The whole amount of the holding must come back at once: with 6 held, 5 is refused. A
      // missing or ended holding has no `sMNum` and fails the same comparison. The unit must also
      // lie in a known space.
      if (rkType !== '03' || !unit || !spaceOf(world, unit.spaceId) || holding?.sMNum !== +sMNum) return { status: '1' }
      unit.subKcNum += +sMNum
      end(holding)
      return yes(true)
    },
  ),

  'POST /Material/getMaterialLyRequisitionList': ({ applicant, provideStatus }, world) =>
    yes(
      stock(world)
        .requisitions.filter(requisition => requisition.provideStatus === provideStatus)
        .filter(
          requisition => requisition.applicant === applicant || entrusted(world).get(requisition.id) === applicant,
        )
        .map(({ lines: _, ...one }) => ({ ...one, applyTime: dayOf(one.applyTime) })),
    ),
  'POST /Material/saveLySign'({ id, userId, signPath }, world) {
    const { requisitions, issues } = stock(world)
    // Only status "02" can be signed. The change to "01" below makes a second signing fail, so the
    // issues are not turned into holdings twice.
    const requisition = requisitions.find(one => one.id === id && one.signStatus === '02')
    if (!requisition || !world.person(userId) || !signPath) return no('该申请单不能签收', '1')
    requisition.signStatus = '01'
    // Each issue of the requisition becomes a holding of the person who signs, who need not be its
    // applicant.
    for (const issue of issues) if (issue.rId === id) hold(world, issue, userId)
    return yes(true)
  },
}
