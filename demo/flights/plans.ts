/*
 * Lists a pilot's day plans and moves them from planned to confirmed on site to terminated. Both
 * servers' routes share the plans factory for listing and confirmPlan for confirming, and differ
 * in parameter names and in how photos arrive. A plan is confirmed while its status is 0, which
 * makes it 1, and it can be terminated by hand only from 1, which makes it 5 and enters it in
 * terminatedPlans. Loading the module also adds menus and registers extra plans for the world.
 */
import { type Answers, type Handler, no, page, yes } from '../answers'
import { type DayPlan, dayPlan, dayPlans, finished, listedPlan, plannedDay } from '../dayplanpatrol/plans'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { keepUpload } from '../session/uploads'
import { extendWorld, part, type World } from '../world'
import { terminatedPlans } from './records'

addMenus('无人机', 300, ['机巡计划', 'flightPlan'], ['固定翼计划', 'fixedWingPatrol'])
addMenus('省级机巡', 370, ['省级机巡计划', 'provinceFlightPlan'], ['省级固定翼', 'provinceFixFlightPlan'])

const isFixedWing = (plan: DayPlan) => plan.id.startsWith('wing-')
extendWorld(world => {
  world.settings.flight_plan_phone = { value: '0531-55550186' }
  // The wing- prefix of these ids is what isFixedWing tests; a plan under another id would show up
  // among the ordinary flights.
  dayPlans(world).push(
    plannedDay('wing-1', ['chenfei', '2', '通道巡视', 1, 20]),
    { ...plannedDay('wing-2', ['chenfei', '2', '通道巡视', 21, 40]), status: '10' },
    plannedDay('wing-3', ['gaolin', '2', '通道巡视', 1, 8]),
    { ...plannedDay('wing-4', ['gaolin', '2', '通道巡视', 21, 40, 10]), status: '1' },
  )
})

/** What pilots have confirmed on site, by plan, with the names of the photos. */
export const confirmations = part(() => new Map<string, { said: Record<string, string>; photos: string[] }>())
/**
 * Photos wait here under the confirmId of a form until saveTaskDayConfirm collects them, so
 * uploads have to come before the form.
 */
const confirmPhotos = part((): { confirmId: string; name: string; path: string }[] => [])

/** 0 to be flown, 1 left unfinished, 2 flown. */
function taskstatusOf(world: World, plan: DayPlan) {
  // Tested before the date, so a finished plan of an earlier day still counts as 2 and not as left
  // unfinished.
  if (finished(plan)) return '2'
  // Day strings compare in date order. With today 2024-05-11, a plan of 2024-05-10 gives 1, while
  // one for today stays 0 unless it was terminated.
  return terminatedPlans(world).has(plan.id) || plan.optime < now().slice(0, 10) ? '1' : '0'
}
function listed(world: World, plan: DayPlan) {
  // Needs a plan with at least one tower, and both end towers known to the world; their order
  // numbers give the section that the plan covers.
  const [first, last] = [plan.towers[0], plan.towers.at(-1)!].map(({ towerId }) => world.tower(towerId)!)
  return {
    ...listedPlan(world, plan),
    taskstatus: Number(taskstatusOf(world, plan)),
    companyId: world.person(plan.ownerId)!.companyId,
    workUserId: plan.ownerId,
    airspaceApplyType: '1',
    lineId: first.lineId,
    startOrderNum: first.orders,
    endOrderNum: last.orders,
  }
}
const plans =
  (fits: (plan: DayPlan, params: Record<string, string>, taskstatus: string) => boolean): Handler =>
  (params, world) => {
    const { pageNo, planType, current, firstDateStr, endDateStr } = params
    const found = dayPlans(world).filter(plan => {
      const day = plan.optime.slice(0, 10)
      // A missing bound is replaced by the plan's own day, which passes the comparison; both
      // bounds are inclusive.
      const inRange = day >= (firstDateStr || day) && day <= (endDateStr || day)
      return (
        plan.ownerId === current &&
        plan.planType === planType &&
        inRange &&
        fits(plan, params, taskstatusOf(world, plan))
      )
    })
    return yes(
      page(found, pageNo, 10).t.list.map(plan => listed(world, plan)),
      '1',
    )
  }

/** With `status` 1 it is the application for an offline flight, which says nothing of the site. */
function confirmPlan(world: World, id: string, said: Record<string, string>, photos: string[]) {
  const plan = dayPlan(world, id)
  // Checks come before any change. A plan that is already confirmed has left status 0, so a
  // repeated confirmation is refused.
  if (plan?.status !== '0' || !world.person(said.submitUser) || !said.lineSection) return no('保存失败')
  // said.status is the kind of request and not the plan's status; String lets a number from a JSON
  // body match as well. An offline application skips the weather and photo checks, while a site
  // confirmation needs at least three photos.
  if (String(said.status) === '1') plan.smsStatus = '1'
  else if (!said.weather || !said.windScale || !said.isAffectFlight || photos.length < 3) return no('保存失败')
  plan.status = '1'
  confirmations(world).set(id, { said, photos })
  return yes()
}

export const answers: Answers = {
  'GET /flightTaskDay/flightTaskDayList': plans(
    (plan, { taskstatus }, status) => !isFixedWing(plan) && status === taskstatus,
  ),
  'GET /fixedWing/fixedWingDayList': plans(
    (plan, { taskstatus }) => isFixedWing(plan) && finished(plan) === (taskstatus === '1'),
  ),
  'POST /flightTaskDay/upload'({ taskDayId, confirmId }, world, call) {
    if (!call.files.length || !confirmId || !dayPlan(world, taskDayId)) return no('上传失败')
    confirmPhotos(world).push({ confirmId, name: call.files[0].name, path: keepUpload(world, call, 'confirm') })
    return yes()
  },
  'POST /flightTaskDay/saveTaskDayConfirm'(said, world) {
    // Picks up the names uploaded under this form's id; two uploads are too few for confirmPlan
    // unless the form is an offline application.
    const photos = confirmPhotos(world).flatMap(({ confirmId, name }) => (confirmId === said.id ? [name] : []))
    return said.id ? confirmPlan(world, said.dayTaskId, said, photos) : no('保存失败')
  },
  'POST /fixedWing/getFixedWingDeviceNoList'({ materialCode, companyId }) {
    const codes = companyId === 'c-jn' ? ['弹射架-01', '弹射架-02', '垂起平台-01'] : []
    // The code arrives URI-encoded and may match anywhere in a device code: 01 finds both 弹射架-01
    // and 垂起平台-01.
    const found = codes.filter(code => code.includes(decodeURI(materialCode)))
    return yes(
      found.map(code => ({ materialCode: code })),
      '1',
    )
  },
}

export const cloudAnswers: Answers = {
  'GET /plantask/app/flightTaskDay/flightTaskDayList': plans(
    (plan, { taskstatus, tourCategory }, status) =>
      (!tourCategory || isFixedWing(plan) === (tourCategory === '2')) && status === taskstatus,
  ),
  'POST /plantask/app/flightTaskDay/uploadTaskDayConfirm'(_params, world, { json }) {
    const { confirmFiles = [], ...said } = json ?? {}
    // Here the photos travel inside the JSON body. Entries without a JPEG data prefix do not count
    // towards the three, and of the rest just the names are kept.
    const photos = (confirmFiles as { fileBase64: string; fileName: string }[])
      .filter(({ fileBase64 }) => fileBase64.startsWith('data:image/jpeg;base64,'))
      .map(({ fileName }) => fileName)
    return confirmPlan(world, said.dayId, said, photos)
  },
  'POST /plantask/app/flightTaskDay/handChangeTaskStatus'({ id }, world, { user }) {
    const plan = dayPlan(world, id)
    if (!plan) return no('计划不存在')
    if (plan.ownerId !== user?.id) return { status: '3' }
    // The plan must have been confirmed on site, and its confirmation must not already say that
    // the airspace was cancelled.
    if (plan.status !== '1' || confirmations(world).get(id)?.said.isApplyAirspace?.startsWith('空域取消')) {
      return { status: '2' }
    }
    plan.status = '5'
    // Status 5 alone does not stop further flights: updatePlanDayStatus in records.ts looks in
    // this set before it reopens a tower.
    terminatedPlans(world).add(id)
    return yes()
  },
}
