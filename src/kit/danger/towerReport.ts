import { context } from '@/core/context'
import { busy, confirm, notice, once, pick, showToastTop } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition, type Position } from '@/core/position'
import { back } from '@/core/screens'
import { pickOne } from '../pick/pickRows'
import { reactive, watch } from 'vue'

declare module '@/core/context' {
  interface Context {
    /** A report was made for a tower of the screen below: its records there are to be asked for again. */
    needQueryDanger?: boolean
  }
}

/** A tower as lists and maps hand it to a report; a map knows no more than its id and name. */
export interface ReportTower {
  id: string
  towerName: string
  basCSection?: { basCLine?: { xlid?: string } }
}
/** What a draft keeps of a tower. */
const plain = ({ id, towerName, basCSection }: ReportTower): ReportTower => ({
  id,
  towerName,
  basCSection: { basCLine: { xlid: basCSection?.basCLine?.xlid } },
})
export const givenTower = (item?: ReportTower) => item && plain(item)

interface Options {
  item?: ReportTower
  form: () => { tower?: ReportTower }
  /** Where the number of earlier records at a tower is asked for. */
  countUrl: string
  near?: Params
  /** The user's own reports, beside the form. */
  list: { refresh(): Promise<void> }
}

/**
 * What the report forms of a tower share: which tower it is, where the reporter stands, what was reported there before,
 * and the user's own reports on a second tab.
 */
export function towerReport({ item, form, countUrl, near, list }: Options) {
  const state = reactive({
    view: 'report' as 'report' | 'defects',
    /** The fix that the record goes out with. */
    position: undefined as Position | undefined,
    nearTower: undefined as ReportTower[] | undefined,
    allTower: undefined as ReportTower[] | undefined,
    /** How many records there are at the tower. */
    dangerCount: undefined as number | undefined,
  })

  async function getTower() {
    const at = await getPosition()
    state.position = at
    // the server takes the GPS position under these names
    const params = { longitudeBaidu: at.lontitude, latitudeBaidu: at.latitude, ...near }
    const answer = await http<ReportTower[]>({ method: 'get', url: '/sys/chooseTowerByDistance', params })
    state.nearTower = ok(answer, '0') ? asList(answer.t) : []
  }
  async function myTowerList() {
    const answer = await http<ReportTower[]>({
      method: 'get',
      url: '/bas/getMyTower',
      params: { ownerId: context.user.id },
    })
    state.allTower = ok(answer, '0') ? asList(answer.t) : []
  }
  void getTower()
  void myTowerList()

  async function towerDangerCount() {
    const recordTower = form().tower?.id
    state.dangerCount = undefined
    if (!recordTower) return
    const { t } = await http<number>({ method: 'get', url: countUrl, params: { recordTower } })
    if (recordTower === form().tower?.id) state.dangerCount = Number(t) || 0
  }
  watch(() => form().tower?.id, towerDangerCount, { immediate: true })

  function take(tower?: ReportTower) {
    if (tower) form().tower = plain(tower)
  }
  const title = '选择杆塔'
  const label = (tower: ReportTower) => tower.towerName
  const report = () => void (state.view = 'report')
  function defects() {
    state.view = 'defects'
    return list.refresh()
  }

  return Object.assign(state, {
    async chooseTower() {
      if (!state.nearTower?.length) return showToastTop(state.nearTower ? '附近没有杆塔！' : '正在查找附近杆塔...')
      take(await pick(title, state.nearTower, label))
    },
    async chooseAllTower() {
      if (state.allTower) take(await pickOne({ title, rows: state.allTower, label }))
    },
    /** The earlier records of the tower, where there are any. */
    historyDanger(open: (towerId: string) => void) {
      const { tower } = form()
      if (!tower) return notice('请先选择杆塔...')
      if (state.dangerCount) open(tower.id)
    },
    report,
    defects,
    /** After a report: the next one at the same tower, or back to where the user came from. */
    async askForMore() {
      if (await confirm('风险上报', '是否继续上报？', { ok: '确认' })) {
        void towerDangerCount()
        return report()
      }
      form().tower = undefined
      if (!item) return defects()
      context.needQueryDanger = true
      back()
    },
  })
}
export type TowerReport = ReturnType<typeof towerReport>

/** Says the first thing that is missing; when nothing is, posts the record, and only once however often it is tapped. */
export const submission = (
  gaps: () => [missing: boolean, text: string][],
  post: () => Promise<unknown>,
  then: () => Promise<unknown>,
) =>
  once(async () => {
    const gap = gaps().find(([missing]) => missing)
    if (gap) return notice(gap[1])
    await busy('风险提交中...', 10_000, post)
    await then()
  })
