import { reactive } from 'vue'
import { context } from '@/core/context'
import { alert, loading, pick, toast } from '@/core/feedback'
import type { DictItem } from '@/core/helpers'
import { asList } from '@/core/locals'
import { goto, gotoDetail } from '@/core/screens'
import type { Member, Team } from '@/domain/pick/staff'
import { monthStrip } from '@/kit/dates/monthStrip'
import { type FilterMenu, pickOrAll } from '@/kit/filter/menus'
import { listScreen } from '@/kit/list/listScreen'
import type { Actions } from '@/kit/list/listTable'
import { askedAhead } from '@/kit/load/askedAhead'
import { pickAmong } from '@/kit/pick/pickRows'
import { pickLevel, pickLineOf } from '../areaMenu'
import {
  commaList,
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
} from '../requests'

declare module '@/core/context' {
  interface Context {
    /** What the filters of the periodic and of the special tab offer; asked once for a login. */
    datasForZhouqiRenwu?: { dianYaList: DictItem[]; workTypeList: DictItem[]; userList: Member[] }
    responseForTeshuRenwu?: FilterLists
  }
}

/** Whether the user has chosen another entry than the one in force, or "全部" (null). */
const isOther = <R>(picked: R | null | undefined, current: R | null, idOf: (row: R) => string): picked is R | null =>
  picked !== undefined && !(picked && current && idOf(picked) === idOf(current))
const byId = (row: { id: string }) => row.id
const byValue = (item: DictItem) => item.value

async function periodicLists() {
  const dianYaList = asList((await filterLists()).dianYaList)
  const { workTypeList } = await post<{ workTypeList?: DictItem[] }>('/xunshi/getQueryData', { flag: 1 })
  return { dianYaList, workTypeList: asList(workTypeList), userList: await membersOf(ownTeam()) }
}

/** A periodic task is made of a month's plans. */
export function periodicTab(title: string) {
  const chosen = reactive({
    line: null as ListedLine | null,
    owner: null as Member | null,
    type: null as DictItem | null,
    /** Narrows the plans that have been loaded, and asks nobody. */
    level: null as DictItem | null,
  })
  const strip = monthStrip(undefined, { remembersTap: true })
  const workType = () => chosen.type?.value
  const screen = listScreen<MonthlyPlan>({
    title,
    period: strip,
    async pages() {
      chosen.level = null
      const { whtaskmonthList } = await get<{ whtaskmonthList?: MonthlyPlan[] }>('/task/changeYueDuJiHua', {
        monthStr: strip.yearMonth,
        officeId: ownTeam(),
        manager: chosen.owner?.id,
        type: String(workType()) === '-1' ? undefined : workType(),
        lineId: chosen.line?.lineId,
      })
      return asList(whtaskmonthList)
    },
    shows: plan => !chosen.level || String(plan.dianyadengji) === String(chosen.level.value),
    empty: '没有符合条件的月计划',
    row: ({ name, lineName, managerName }) => ({
      title: name || lineName || '月计划',
      lines: [[name && lineName, managerName && `设备主人 ${managerName}`].filter(Boolean).join(' · ')],
    }),
    ticks: {
      key: byId,
      allIsSwitch: true,
      none: () => alert('计划任务', '请选择月计划？'),
      actions: plans => [{ label: '安排', look: 'main', run: () => anpai(plans) }],
    },
  })
  const lists = askedAhead(async () => (context.datasForZhouqiRenwu ??= await periodicLists()))
  function anpai(plans: MonthlyPlan[]) {
    const selectedYuedujihuaIds = idList(plans)
    gotoDetail('renwuxiada', { renwudate: '', workType: workType(), manager: chosen.owner?.id, selectedYuedujihuaIds })
  }
  function reload(choice: Partial<typeof chosen>) {
    Object.assign(chosen, choice)
    return screen.restart()
  }

  async function changeLine() {
    const level = await pickLevel(lists)
    if (level === undefined) return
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

/** Special and supervision tasks are made of lines. */
const lineScreen = (
  title: string,
  kind: string,
  lines: () => Promise<ListedLine[]>,
  arrange: (lineIds: string) => Actions,
) =>
  listScreen<ListedLine>({
    title,
    pages: lines,
    empty: '没有符合条件的线路',
    row: line => ({ title: line.lineName }),
    ticks: {
      key: idOfLine,
      withoutAll: true,
      none: () => alert(kind, '请选择线路？'),
      actions: ticked => arrange(commaList(ticked.map(idOfLine))),
    },
  })

export function specialTab(title: string) {
  const chosen = reactive({
    /** Without a team the server takes the user's own, unless `allTeams` says otherwise. */
    team: null as Team | null,
    allTeams: false,
    teamName: '',
    level: null as DictItem | null,
  })
  const lists = askedAhead(async () => (context.responseForTeshuRenwu ??= await filterLists()))
  const officeId = () => (chosen.allTeams ? 'alldataquery' : chosen.team?.id)
  async function loadLineDataForTS() {
    const asked = officeId()
    const { lineList, deptName } = await linesBy({ appFlag: 1, voltageLevel: chosen.level?.value, officeId: asked })
    if (deptName && asked === officeId()) chosen.teamName = deptName
    return asList(lineList)
  }
  const anpai = (lineIds: string, type_teshu: 1 | 2) =>
    goto('renwuxiadaForTeShu', { item: { officeId: chosen.team?.id, renwudate: '', lineIds }, type_teshu })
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

const methods = { '1': '按人', '2': '按线路' }

export function supervisionTab(title: string) {
  const chosen = reactive({
    method: undefined as '1' | '2' | undefined,
    officeId: undefined as string | undefined,
    /** Whose towers are supervised, by person. */
    owner: null as Member | null,
    /** The voltage level of the lines, by line. */
    level: null as DictItem | null,
  })
  const lists = askedAhead(() => filterLists({ flag: 1 }))
  async function loadLineData() {
    const answer: Lines | ListedLine[] = await (chosen.owner
      ? get<Lines | ListedLine[]>('/task/changeXlBySheBeiZhuRen', { id: chosen.owner.id })
      : linesBy({ jianchaxianluFlag: 1, voltageLevel: chosen.level?.value }))
    return Array.isArray(answer) ? answer : asList(answer.lineList)
  }
  function anpai(lineIds: string) {
    const { method, officeId, owner } = chosen
    const nobody = method === '1' && !owner
    if (nobody) toast('由于未选择设备主人,本次监察方式默认为按线路监察')
    const monitor = nobody ? '2' : method
    gotoDetail('renwuxiadaForTeShuJianCha', { officeId, renwudate: '', monitor, manager: owner?.id, lineIds })
  }
  const screen = lineScreen(title, '监察任务', loadLineData, lineIds => [
    { label: '安排', look: 'main', run: () => anpai(lineIds) },
  ])
  function reload(choice: Partial<typeof chosen>) {
    Object.assign(chosen, choice)
    return screen.restart()
  }

  async function changeJcfs() {
    const method = await pick('监察方式', ['1', '2'] as const, code => methods[code])
    if (method && method !== chosen.method) await reload({ method, owner: null, level: null })
  }
  async function changeSbzr() {
    const team = await pickAmong('班组', asList((await loading(lists)).banzuList), team => team.name)
    if (!team) return
    const owner = await pickAmong('设备主人', await loading(() => membersOf(team.id)), owner => owner.empName)
    // the task goes to this team: one that was merely looked into must not get the towers of another team's owner
    if (owner) await reload({ owner, officeId: team.id })
  }
  async function selectDianya() {
    const level = await pickLevel(lists)
    if (isOther(level, chosen.level, byValue)) await reload({ level })
  }
  const menus = (): FilterMenu[] => [
    { name: '监察方式', chosen: chosen.method && methods[chosen.method], open: changeJcfs },
    chosen.method === '1'
      ? { name: '设备主人', chosen: chosen.owner?.empName, open: changeSbzr }
      : { name: '电压等级', chosen: chosen.level?.label, open: selectDianya },
  ]
  return { screen, menus }
}
