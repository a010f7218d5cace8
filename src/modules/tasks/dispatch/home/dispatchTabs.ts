import { reactive, watch } from 'vue'
import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { alert, loading, pick, toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { isRenewing } from '@/core/renewal'
import { goto, gotoDetail } from '@/core/screens'
import type { Member, Team } from '@/domain/pick/staff'
import { monthStrip } from '@/kit/dates/monthStrip'
import { type FilterMenu, pickOrAll } from '@/kit/filter/menus'
import { type Actions, listScreen, type Refusal } from '@/kit/list'
import { askedAhead } from '@/kit/load'
import { pickAmong } from '@/kit/pick/pickRows'
import { pickLevel, pickLineOf } from '../areaMenu'
import {
  commaList,
  dispatches,
  type FilterLists,
  filterLists,
  get,
  idList,
  idOfLine,
  type Lines,
  linesBy,
  type ListedLine,
  membersOf,
  type MonthlyPlan,
  ownTeam,
  post,
  rowsOr,
} from '../requests'

declare module '@/core/context' {
  interface Context {
    /** What the filters of the periodic tab offer. It is asked for once after a login. */
    datasForZhouqiRenwu?: { dianYaList: DictItem[]; workTypeList: DictItem[]; userList: Member[] }
    /** The same for the special tab. */
    responseForTeshuRenwu?: FilterLists
  }
}

/**
 * Whether a choice in a filter loads the list again. `picked` is null for "全部", which always does, and undefined when
 * the user closed the menu.
 */
function isOther<R>(picked: R | null | undefined, current: R | null, idOf: (row: R) => string): picked is R | null {
  if (picked === undefined) return false
  if (picked === null || current === null) return true
  return idOf(picked) !== idOf(current)
}
const byId = (row: { id: string }) => row.id
const byValue = (item: DictItem) => item.value

async function periodicLists() {
  const dianYaList = asList((await filterLists()).dianYaList)
  const { workTypeList } = await post<{ workTypeList?: DictItem[] }>('/xunshi/getQueryData', { flag: 1 })
  return { dianYaList, workTypeList: asList(workTypeList), userList: await membersOf(ownTeam()) }
}

/** Lists a month's plans, of which periodic tasks are made. */
export function periodicTab(title: string) {
  const chosen = reactive({
    line: null as ListedLine | null,
    owner: null as Member | null,
    type: null as DictItem | null,
    /** The voltage level hides loaded plans of other levels. It is no part of the request. */
    level: null as DictItem | null,
  })
  // other month strips then open on the month tapped here
  const strip = monthStrip(undefined, { remembersTap: true })
  const workType = () => chosen.type?.value
  const screen = listScreen<MonthlyPlan>({
    title,
    period: strip,
    async pages() {
      // plans that are newly loaded are shown whatever their level
      if (!isRenewing()) chosen.level = null
      // "-1" is the daily patrol, which no plan has as its type
      const isDaily = String(workType()) === '-1'
      const answer = await get<{ whtaskmonthList?: MonthlyPlan[] }>('/task/changeYueDuJiHua', {
        monthStr: strip.yearMonth,
        officeId: ownTeam(),
        manager: chosen.owner?.id,
        type: isDaily ? undefined : workType(),
        lineId: chosen.line?.lineId,
      })
      return rowsOr(answer, answer.whtaskmonthList)
    },
    shows: plan => !chosen.level || String(plan.dianyadengji) === String(chosen.level.value),
    empty: '没有符合条件的月计划',
    row: ({ name, lineName, managerName }) => ({
      title: name || lineName || '月计划',
      lines: [[name && lineName, managerName && `设备主人 ${managerName}`].filter(Boolean).join(' · ')],
    }),
    ticks: {
      key: byId,
      // "全选" stays on while single plans are unticked after it
      allStaysOn: true,
      none: () => alert('计划任务', '请选择月计划？'),
      actions: plans => [{ label: '安排', look: 'main', run: () => anpai(plans) }],
    },
  })
  watch(dispatches, () => screen.restart())
  const lists = askedAhead(async () => {
    context.datasForZhouqiRenwu ??= await periodicLists()
    return context.datasForZhouqiRenwu
  })
  /** Opens the form that makes a task of the ticked plans. */
  function anpai(plans: MonthlyPlan[]) {
    const selectedYuedujihuaIds = idList(plans)
    const [month, manager] = [strip.yearMonth, chosen.owner?.id]
    gotoDetail('renwuxiada', { month, workType: workType(), manager, selectedYuedujihuaIds })
  }
  function reload(choice: Partial<typeof chosen>) {
    Object.assign(chosen, choice)
    return screen.restart()
  }

  /** First the voltage level is chosen, then one of its lines. */
  async function changeLine() {
    const level = await pickLevel(lists)
    if (level === undefined) return
    // "全部" offers the lines of all levels. A level chosen before goes on hiding plans until the list is loaded again
    if (level) chosen.level = level
    const line = await pickLineOf(level)
    if (isOther(line, chosen.line, idOfLine)) await reload({ line })
  }
  async function changeSbzr() {
    const owner = await pickOrAll('设备主人', (await loading(lists)).userList, owner => owner.empName)
    if (isOther(owner, chosen.owner, byId)) await reload({ owner })
  }
  async function changeRwlx() {
    const type = await pickOrAll('任务类型', (await loading(lists)).workTypeList, type => type.label)
    if (isOther(type, chosen.type, byValue)) await reload({ type })
  }
  const menus = (): FilterMenu[] => [
    { name: '线路', chosen: [chosen.level?.label, chosen.line?.lineName].join(' ').trim(), open: changeLine },
    { name: '设备主人', chosen: chosen.owner?.empName, open: changeSbzr },
    { name: '任务类型', chosen: chosen.type?.label, open: changeRwlx },
  ]
  return { screen, menus }
}

/** Lists lines, of which special and supervision tasks are made. `actions` makes the buttons for the ticked lines. */
function lineScreen(
  title: string,
  kind: string,
  lines: () => Promise<ListedLine[] | Refusal>,
  actions: (lineIds: string) => Actions,
) {
  const screen = listScreen<ListedLine>({
    title,
    pages: lines,
    empty: '没有符合条件的线路',
    row: line => ({ title: line.lineName }),
    ticks: {
      key: idOfLine,
      withoutAll: true,
      none: () => alert(kind, '请选择线路？'),
      actions: ticked => actions(commaList(ticked.map(idOfLine))),
    },
  })
  watch(dispatches, () => screen.restart())
  return screen
}

export function specialTab(title: string) {
  const chosen = reactive({
    /** Null at first, when the server lists the lines of the user's own team, and for "全部". */
    team: null as Team | null,
    /** The user has chosen "全部". */
    allTeams: false,
    /** The name of the team whose lines are shown. The name of the user's own team comes with the lines. */
    teamName: '',
    level: null as DictItem | null,
  })
  const lists = askedAhead(async () => {
    context.responseForTeshuRenwu ??= await filterLists()
    return context.responseForTeshuRenwu
  })
  const officeId = () => (chosen.allTeams ? 'alldataquery' : chosen.team?.id)
  async function loadLineDataForTS() {
    const teamOfLines = officeId()
    const params = { appFlag: 1, voltageLevel: chosen.level?.value, officeId: teamOfLines }
    const answer = await linesBy(params)
    const { lineList, deptName } = answer
    // the user may have chosen another team meanwhile
    if (deptName && teamOfLines === officeId()) chosen.teamName = deptName
    return rowsOr(answer, lineList)
  }
  /** Opens the form for a task on towers (1) or channels (2) of the ticked lines. */
  const anpai = (lineIds: string, type_teshu: 1 | 2) =>
    goto('renwuxiadaForTeShu', { item: { officeId: chosen.team?.id, lineIds }, type_teshu })
  const screen = lineScreen(title, '特殊任务', loadLineDataForTS, lineIds => [
    { label: '安排通道', look: 'minor', run: () => anpai(lineIds, 2) },
    { label: '安排杆塔', look: 'main', run: () => anpai(lineIds, 1) },
  ])
  function reload(choice: Partial<typeof chosen>) {
    Object.assign(chosen, choice)
    return screen.restart()
  }

  async function selectBanzu() {
    const team = await pickOrAll('班组', asList((await loading(lists)).banzuList), team => team.name)
    if (isOther(team, chosen.team, byId)) await reload({ team, allTeams: !team, teamName: team?.name ?? '' })
  }
  async function selectDydj() {
    const level = await pickLevel(lists)
    if (isOther(level, chosen.level, byValue)) await reload({ level })
  }
  const menus = (): FilterMenu[] => [
    { name: '班组', chosen: chosen.teamName, open: selectBanzu },
    { name: '电压等级', chosen: chosen.level?.label, open: selectDydj },
  ]
  return { screen, menus }
}

const byPerson = '1'
const byLine = '2'
const methods = { [byPerson]: '按人', [byLine]: '按线路' } as const

export function supervisionTab(title: string) {
  const chosen = reactive({
    method: undefined as keyof typeof methods | undefined,
    /** By person: the device owner whose towers are supervised. */
    owner: null as Member | null,
    /** The team of the owner chosen last. It may stay when the method changes: by line, the form ignores it. */
    officeId: undefined as string | undefined,
    /** By line: the voltage level of the lines. */
    level: null as DictItem | null,
  })
  const lists = askedAhead(() => filterLists({ flag: 1 }))
  async function loadLineData() {
    const answer: Lines | ListedLine[] = await (chosen.owner
      ? get<Lines | ListedLine[]>('/task/changeXlBySheBeiZhuRen', { id: chosen.owner.id })
      : linesBy({ jianchaxianluFlag: 1, voltageLevel: chosen.level?.value }))
    return Array.isArray(answer) ? answer : rowsOr(answer, answer.lineList)
  }
  function anpai(lineIds: string) {
    const { method, officeId, owner } = chosen
    const lacksOwner = method === byPerson && !owner
    if (lacksOwner) toast('由于未选择设备主人,本次监察方式默认为按线路监察')
    const monitor = lacksOwner ? byLine : method
    gotoDetail('renwuxiadaForTeShuJianCha', { officeId, monitor, manager: owner?.id, lineIds })
  }
  const screen = lineScreen(title, '监察任务', loadLineData, lineIds => [
    { label: '安排', look: 'main', run: () => anpai(lineIds) },
  ])
  function reload(choice: Partial<typeof chosen>) {
    Object.assign(chosen, choice)
    return screen.restart()
  }

  async function changeJcfs() {
    const method = await pick('监察方式', [byPerson, byLine] as const, code => methods[code])
    if (method && method !== chosen.method) await reload({ method, owner: null, level: null })
  }
  async function changeSbzr() {
    const team = await pickAmong('班组', asList((await loading(lists)).banzuList), team => team.name)
    if (!team) return
    const owner = await pickAmong('设备主人', await loading(() => membersOf(team.id)), owner => owner.empName)
    // the task goes to the owner's team: a team is only set together with one of its people
    if (owner) await reload({ owner, officeId: team.id })
  }
  async function selectDianya() {
    const level = await pickLevel(lists)
    if (isOther(level, chosen.level, byValue)) await reload({ level })
  }
  const menus = (): FilterMenu[] => [
    { name: '监察方式', chosen: chosen.method && methods[chosen.method], open: changeJcfs },
    chosen.method === byPerson
      ? { name: '设备主人', chosen: chosen.owner?.empName, open: changeSbzr }
      : { name: '电压等级', chosen: chosen.level?.label, open: selectDianya },
  ]
  return { screen, menus }
}
