/*
 * Gathers the open applications for equipment, its repair and its scrapping into one list for an
 * approver, and writes the decisions back. `waiting` reads through `kinds`, which hide where each
 * sort is stored. Every save goes through `decide`, which checks the request and changes the
 * application; only when it answers with status "0" do `saveRequisition` and `saveCase` add what
 * their own sort needs. An application that has been decided drops out of the list by its status
 * alone.
 */
import { type Answers, type Handler, no, yes } from '../answers'
import { addMenus } from '../menus'
import type { World } from '../world'
import { type CaseAnalysis, requires, signed, type Step, stepBy } from './papers'
import { repairOf, repairRecord, repairs, sendToRepair } from './repairs'
import { requisitionOf, requisitionRecord, requisitions, type Wanted } from './requisitions'
import { scrapOf, scrapRecord, scraps, writeOff } from './scraps'

addMenus(
  '装备审批',
  1380,
  ['待我审批', 'approvalManage'],
  ['维保审批', 'wxApproval'],
  ['报废审核', 'bfApproval'],
  ['丢失审核', 'dsApproval'],
)

/** Who decides about equipment: all else see nothing to approve. */
const approvers = ['u-sunhao', 'u-liuyang']

/** Applications of one kind, as the approver's requests see them. */
interface Kind {
  /**
   * Sent with every entry and used to ask for one sort: "1" and "2" are requisitions, "3" repairs,
   * "4" and "5" the two types of scrapping.
   */
  orderFlag: string
  pending: (world: World) => Record<string, unknown>[]
}
/**
 * Requisitions wait only with status "1", unlike the other sorts, which also wait with "2".
 */
const ofRequisitions = (orderFlag: string): Kind => ({
  orderFlag,
  pending: world =>
    requisitions(world)
      .filter(requisition => requisition.orderFlag === orderFlag && requisition.status === '1')
      .map(requisition => requisitionRecord(world, requisition)),
})
const undecided = ({ status }: { status: string }) => ['1', '2'].includes(status)
/**
 * Both scrap types lie in one list, so each kind has to pick out its own.
 */
const ofScraps = (orderFlag: string, scrapType: string): Kind => ({
  orderFlag,
  pending: world =>
    scraps(world)
      .filter(scrap => scrap.scrapType === scrapType && undecided(scrap))
      .map(scrap => scrapRecord(world, scrap)),
})
/**
 * Entries reach the approver in this order, sort by sort, and are not merged by date.
 */
const kinds: Kind[] = [
  ofRequisitions('1'),
  ofRequisitions('2'),
  {
    orderFlag: '3',
    pending: world =>
      repairs(world)
        .filter(undecided)
        .map(repair => repairRecord(world, repair)),
  },
  ofScraps('4', '1'),
  ofScraps('5', '2'),
]

/**
 * Anybody but an approver gets an empty list rather than an error. Without `orderFlag` all kinds
 * are taken; the flag is written onto each entry so that the client can tell them apart.
 */
function waiting(world: World, operatorId: string, orderFlag?: string) {
  if (!approvers.includes(operatorId)) return []
  return kinds
    .filter(kind => !orderFlag || kind.orderFlag === orderFlag)
    .flatMap(kind => kind.pending(world).map(entry => ({ ...entry, orderFlag: kind.orderFlag })))
}

/** Writes a decision into an application; the signature belongs to it. */
function decide(
  world: World,
  json: Record<string, any> | undefined,
  application: { status: string; steps: Step[] } | undefined,
) {
  // Must come first, because the lines below read `json` as given.
  const lacking = requires(json, ['id', 'operatorId', 'saveType', 'signUrl'])
  if (lacking) return lacking
  if (!application) return no('申请单不存在')
  if (!approvers.includes(json!.operatorId)) return no('没有审批权限')
  // A second decision on the same application is refused, as the first has left "5" or "3" behind.
  if (!['1', '2'].includes(application.status)) return no('该申请单已审批')
  // Made text first, so 1 and "1" both pass; any other value sends the application back.
  const passed = String(json!.saveType) === '1'
  // Changes the stored application itself, which is how `saveCase` can read the outcome from it
  // afterwards.
  application.status = passed ? '5' : '3'
  application.steps.push(stepBy(world, json!.operatorId, passed ? '通过' : '退回', json!.remarks))
  signed(world, json!.signUrl)
  return yes(json)
}
const saveRequisition: Handler = (_asked, world, { json }) => {
  const one = requisitionOf(world, json?.id)
  const answer = decide(world, json, one)
  // An unknown id is already refused by `decide`; testing `one` again only assures the compiler
  // that it is there.
  if (answer.status !== '0' || !one) return answer
  const granted: Wanted[] = json.matList.flatMap((group: { modelList: Wanted[] }) => group.modelList)
  one.remarks = json.remarks
  // A model missing from the approver's list gets the number asked for. Asked for 5 and granted 3
  // it gets 3, and a granted 0 stays 0, since `??` passes over only null and undefined.
  one.models = one.models.map(model => ({
    ...model,
    approvalNum: granted.find(({ id }) => id === model.id)?.materialNum ?? model.materialNum,
  }))
  return answer
}
/** A case keeps what its approver has found out about it. */
function saveCase<A extends { status: string; steps: Step[]; caseAnalysis?: CaseAnalysis }>(
  find: (world: World, id?: string) => A | undefined,
  passed: (world: World, application: A) => void,
): Handler {
  return (_asked, world, { json }) => {
    const application = find(world, json?.id)
    const answer = decide(world, json, application)
    if (answer.status !== '0' || !application) return answer
    // what an earlier approver has added stays
    const casePath = [application.caseAnalysis?.casePath, json.caseAnalysis?.casePath].join('')
    // Paths of both approvers are joined, a missing one counting as empty text; all other fields
    // are the latest approver's.
    application.caseAnalysis = { ...json.caseAnalysis, casePath }
    // Runs last, when status, steps and analysis are all in place, and not for an application that
    // was sent back.
    if (application.status === '5') passed(world, application)
    return answer
  }
}

export const answers: Answers = {
  'POST /uavMaterialApp/getApprovalOrders': ({ operatorId }, world) => yes(waiting(world, operatorId)),
  'POST /uavMaterialApp/getApprovalOrder': ({ operatorId, approvalType }, world) =>
    yes(waiting(world, operatorId, approvalType)),
  'POST /uavMaterialApp/queryApprovalOrder': ({ operatorId, variableName }, world) =>
    yes(
      waiting(world, operatorId).filter(entry =>
        Object.values(entry).some(text => String(text).includes(variableName)),
      ),
    ),
  'POST /uavMaterialApp/getSqApprovalRecord': ({ id }, world) => yes(requisitionOf(world, id)?.steps ?? []),
  'POST /uavMaterialApp/getRepairApproval': ({ operatorId }, world) => yes(waiting(world, operatorId, '3')),
  'POST /uavMaterialApp/getBfApproval': ({ operatorId }, world) => yes(waiting(world, operatorId, '4')),
  'POST /uavMaterialApp/getDsApproval': ({ operatorId }, world) => yes(waiting(world, operatorId, '5')),
  'POST /uavMaterialApp/getWbApprovalRecord': ({ id }, world) => yes(repairOf(world, id)?.steps ?? []),
  'POST /uavMaterialApp/getbdApprovalRecord': ({ id }, world) => yes(scrapOf(world, id)?.steps ?? []),
  'POST /uavMaterialApp/saveWxApproval': saveCase(repairOf, sendToRepair),
  'POST /uavMaterialApp/saveBfApproval': saveCase(scrapOf, writeOff),
  'POST /uavMaterialApp/saveApproval': saveRequisition,
  'POST /uavMaterialApp/saveHcApproval': saveRequisition,
}
