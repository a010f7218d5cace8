/*
 * Answers the requests about repair (`wx`) and scrap (`bf`) applications, from the list to the
 * decision. `answersFor` builds the same routes for either kind; its arguments make the paths and
 * parameter names differ. Both kinds live in one world part, a list for each. When a decision
 * brings an application to status `02`, its items are taken out of the stock, and a scrap
 * application is also passed on to `scrapToStore`.
 */
import { type Answers, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { dayOf, decide, newFlow, type Paper, remove, standing, tabPage, withdraw } from './flow'
import { scrapToStore } from './inbound'
import { code, recordOf, takeOut, unitByCode, unitOf } from './stock'

addMenus('物资申请', 1230, ['我的维修申请', 'wxshlb2'], ['我的报废申请', 'bfshlb2'])
addMenus('物资审批', 1255, ['维修审批', 'wxshlb2'], ['报废审批', 'bfshlb2'])

/** An application for repair or scrap in the workflow. Its items leave the store when it has passed. */
interface FlowApplication extends Paper {
  mCode: string
  remark: string
  mcrIds: string[]
  applicantSignPath?: string
}
type Kind = 'wx' | 'bf'
/** The newest first. */
export const flowApplications = part((world): Record<Kind, FlowApplication[]> => {
  // The items labelled 34 and 30 must already be in the stock when this runs, or the lookup
  // throws.
  const begun = (kind: Kind, serial: number, remark: string) => ({
    id: `${kind}2-1`,
    mCode: `${kind.toUpperCase()}20260101`,
    applicant: 'u-zhouqiang',
    applyTime: Date.now() - 86_400_000,
    remark,
    mcrIds: [unitByCode(world, code(serial).id)!.mcrId],
    flow: newFlow(),
  })
  return { wx: [begun('wx', 34, '验电器自检无声光')], bf: [begun('bf', 30, '安全带织带磨损，超过使用年限')] }
})

function headOf(world: World, one: FlowApplication) {
  const { id, mCode, remark, applicantSignPath } = one
  const state = standing(world, one)
  // `rootName` carries the status text here, so the list's `rootName` criterion searches by
  // status.
  return { id, mCode, remark, applicantSignPath, ...state, rootName: state.currentStatusStr }
}

function answersFor(kind: Kind, dateSuffix: 'Wx' | 'Bf', infix: '' | 'Bf'): Answers {
  const all = (world: World) => flowApplications(world)[kind]
  const byId = (world: World, id: string) => all(world).find(one => one.id === id)
  return {
    [`GET /Material/${kind}shlbList2`](asked: Record<string, string>, world: World) {
      const matching = all(world).filter(one => {
        const head = headOf(world, one)
        const named = (['mCode', 'applicantName', 'applyUnitName', 'rootName'] as const).every(key =>
          head[key].includes(asked[key] ?? ''),
        )
        const day = dayOf(one.applyTime)
        // A bound that is absent or empty falls back to the day itself, so that its comparison
        // holds. Both bounds are inclusive.
        return named && day >= (asked[`startDate${dateSuffix}`] || day) && day <= (asked[`endDate${dateSuffix}`] || day)
      })
      const found = tabPage(matching, asked, asked.applicant, one => headOf(world, one))
      return found.t.count ? found : { status: '1' }
    },
    [`POST /Material/back${infix}TaskApp`]: ({ id }, world, { user }) => withdraw(byId(world, id), user?.id),
    [`POST /Material/delete${infix}ByActApp`]: ({ id }, world, { user }) => remove(all(world), id, user?.id),
    [`POST /Material/service${infix}ListformTwoApp`]({ id }, world) {
      const one = byId(world, id)
      if (!one) return { status: '1' }
      const records = one.mcrIds.map(mcrId => recordOf(world, unitOf(world, mcrId)!))
      // a line of scrap is the material itself
      const lineOf = ({ subKcNum, ...record }: (typeof records)[number]) =>
        kind === 'wx' ? { materalInfo: record, mdName: record.mdName } : { ...record, subZwzamount: subKcNum }
      return yes({
        [kind === 'wx' ? 'materialServiceList' : 'materialScrapList']: headOf(world, one),
        infoList: records.map(lineOf),
        histoicFlowList: one.flow.history,
      })
    },
    [`POST /Material/service${infix}ListformSaveTwoApp`](asked, world, { user }) {
      const one = byId(world, asked.id)
      const remark = kind === 'wx' ? asked.infoFlowRemark : asked.remark
      if (!one || !decide(world, one, user!.id, asked.comment, remark, asked.infoFlowImagePath)) return { status: '1' }
      // Checked after `decide`, so a consent that leaves the flow in another status moves nothing.
      // `070` sets the `useFlag` to `03`, `080` to `02`; either way `inStore` no longer counts the
      // item.
      if (one.flow.currentStatus === '02')
        for (const mcrId of one.mcrIds) takeOut(unitOf(world, mcrId)!, kind === 'wx' ? '070' : '080')
      if (one.flow.currentStatus === '02' && kind === 'bf')
        scrapToStore(world).push({ ...one, applicantName: world.person(one.applicant)!.empName })
      return yes()
    },
  }
}

export const answers: Answers = {
  ...answersFor('wx', 'Wx', ''),
  ...answersFor('bf', 'Bf', 'Bf'),
  'POST /Material/saveBfTwoApp'({ id, remark }, world) {
    const one = flowApplications(world).bf.find(other => other.id === id)
    // An unknown id yields `undefined` here and so gets the same answer as an application in
    // another status.
    if (one?.flow.currentStatus !== '03') return { status: '2' }
    one.remark = remark
    return yes()
  },
}
