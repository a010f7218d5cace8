import { reactive } from 'vue'
import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { setting } from '@/core/locals'
import { whenOutdated } from '@/core/renewal'
import { type StateTaking, switchTo } from '@/core/screens'
import type { StripTab } from '@/kit/screen/strip'

declare module '@/core/context' {
  interface Context {
    /** To-dos of all kinds that wait for the user, and messages that he has not read. */
    daibanNum_index?: number
    messageNum?: number | string
    /** The same of the chat. */
    chatNum?: number
  }
}

/** How much waits for the user, by the tab that lists it. */
export interface ToDoCounts {
  xunshiNum: number
  dangerNum: number
  dangerNum2: number
  dangerNum3: number
  dunShouNum: number
}
/** Asks for the counts, and keeps their sum for the home; nothing when the server refuses. */
export async function loadToDoCounts(): Promise<ToDoCounts | undefined> {
  const params = { userid: context.user.id }
  const answer = await http<Record<string, unknown>>({ method: 'post', url: '/backLog/getDaiBanShuLiang', params })
  if (!ok(answer, 1)) return
  const count = (name: string) => Number.parseInt(String(answer.t?.[name]), 10) || 0
  // the server's names cross over: its "defects" are the risks, its "records" the defects
  const counts = {
    xunshiNum: count('taskNum'),
    dangerNum: count('defectsNum'),
    dangerNum2: count('dangerNum'),
    dangerNum3: count('recordNum'),
    dunShouNum: count('dunshouNum'),
  }
  context.daibanNum_index = Object.values(counts).reduce((sum, waiting) => sum + waiting, 0)
  context.messageNum = answer.t?.messageNum as number | undefined
  return counts
}

type Tab = [label: string, url: StateTaking, count: keyof ToDoCounts, icon: string]
const risks = (list: 'daiBanForDanger' | 'daiBanForDangerUpgrades'): Tab[] => [
  ['风险', list, 'dangerNum', 'warning-o'],
  ['隐患', `${list}2`, 'dangerNum2', 'fire-o'],
  ['缺陷', `${list}3`, 'dangerNum3', 'bulb-o'],
]
const upgraded: Tab[] = [
  ['巡视', 'daiBanForXunShiUpgrades', 'xunshiNum', 'guide-o'],
  ...risks('daiBanForDangerUpgrades'),
  ['蹲守', 'daiBanForDunShouUpgrades', 'dunShouNum', 'eye-o'],
]
/** Both generations of to-do screens have the same five lists, in another order; the O&M edition has the newer. */
const editions = {
  upgraded,
  om: upgraded,
  first: [
    ...risks('daiBanForDanger'),
    ['任务', 'daiBanForXunShi', 'xunshiNum', 'guide-o'],
    ['蹲守', 'daiBanForDunShou', 'dunShouNum', 'eye-o'],
  ],
} satisfies Record<string, Tab[]>

/** The tabs of the to-do lists with their counts; `here` is the state that shows them. */
export function toDoMenu(edition: keyof typeof editions, here: string) {
  const counts = reactive<ToDoCounts>({ xunshiNum: 0, dangerNum: 0, dangerNum2: 0, dangerNum3: 0, dunShouNum: 0 })
  async function getDaiBanShuLiang() {
    const loaded = await loadToDoCounts()
    if (!loaded) return
    // the O&M edition counts its hazards alone, and shows them as its risks
    Object.assign(counts, edition === 'om' ? { dangerNum: loaded.dangerNum2 } : loaded)
  }
  void getDaiBanShuLiang()
  whenOutdated(getDaiBanShuLiang)

  // a deployment that reports every problem as a hazard has no risks
  const noRisks = edition === 'upgraded' && String(setting('danger_type_show')) === '2'
  const shown = (editions[edition] as Tab[]).filter(([label]) => !(noRisks && label === '风险'))
  return {
    counts,
    getDaiBanShuLiang,
    // the O&M edition's own list of patrols has no tab: there the tab of the upgraded list is marked
    selected: edition === 'om' ? upgraded[0][1] : here,
    get tabs() {
      return shown.map(([label, url, count, icon]): StripTab => ({ key: url, label, icon, url, count: counts[count] }))
    },
    tap(key: string) {
      const url = shown.find(tab => tab[1] === key)?.[1]
      if (url && url !== here) switchTo(url)
    },
    /** One of a tab's records has been dealt with. */
    lower(count: keyof ToDoCounts) {
      counts[count] = Math.max(0, counts[count] - 1)
    },
  }
}
