import { reactive, watch } from 'vue'
import { context } from '@/core/context'
import { busy, confirm, notice } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import type { Position } from '@/core/position'
import { back, openedFor } from '@/core/screens'
import type { Classification } from '@/domain/classification/riskLibrary'
import { asTower, storedTowersNear } from '@/domain/local/towers'
import { nearTowers, towersNear } from '@/domain/towers/nearChoice'
import type { Tower } from '@/domain/towers/records'
import { byUser } from '@/kit/form'
import { loadOnce, orLastFound, orNothing, orOnPhone } from '@/kit/load'
import type { PhotoListOf } from '@/kit/photos'
import { pickOne } from '@/kit/pick/pickRows'
import { offerNewPhotos } from './photosOfOther'
import { isNear, reportPlace } from './reportPlace'

/** A tower as lists and maps hand it to a report; a map knows no more than its id and name. */
export type ReportTower = Pick<Tower, 'id' | 'towerName' | 'basCSection'>
/** What a failed detection hands to the defect report: its tower, its entry in the problem library, and its photos. */
export interface QxItem {
  id: string
  towerName: string
  problemId: string
  /** The stored addresses of the photos, joined by "|". */
  imgUrls?: string
}
/** What a draft keeps of a tower. */
const keptOf = ({ id, towerName, basCSection }: ReportTower): ReportTower => ({
  id,
  towerName,
  basCSection: { basCLine: { xlid: basCSection?.basCLine?.xlid } },
})
/** The tower that a form was opened with. */
export const givenTower = (item?: ReportTower) => item && keptOf(item)

/** What a report's photos say at their foot: the tower with the part, and below it the kind of risk. */
export function reportMark({ tower, entity }: { tower?: { towerName?: string }; entity: Classification }): string[] {
  const part = entity.sbbj_value_str ? `(${entity.sbbj_value_str})` : ''
  return [(tower?.towerName ?? '') + part, entity.fxlx_value_str ?? '']
}

/** The towers that the user answers for; nothing after a refusal. */
export const findOwnTowers = () =>
  orLastFound('ownTowers', async () => {
    const params = { ownerId: context.user.id }
    const answer = await http<ReportTower[]>({ method: 'get', url: '/bas/getMyTower', params })
    return ok(answer, '0') ? asList(answer.t).map(keptOf) : undefined
  })

interface Options<Form> {
  item?: ReportTower
  /** The title of the question whether to go on reporting. */
  name?: string
  draft: {
    form: Form
    photos: Pick<PhotoListOf, 'photos' | 'mustStay' | 'drop'>
    resumed: boolean
    /** Settles when its photos are shown. */
    ready(): Promise<unknown>
    beginNext(form: Partial<Form>): void
  }
  /** The request that counts the earlier records at a tower. If it is left out, they are not counted. */
  countUrl?: string
  /** Narrows the towers nearby that the user can choose from. */
  near?: Params
  /** The user's own reports, beside the form. */
  list: { refresh(): Promise<void> }
}

/**
 * What the report forms of a tower share: which tower it is, where the reporter stands, what was reported there before,
 * and the user's own reports on a second tab.
 */
export function towerReport<Form extends { tower?: ReportTower }>({
  item,
  name = '风险上报',
  draft,
  countUrl,
  near = {},
  list,
}: Options<Form>) {
  const { broughtBack } = openedFor().life
  const title = '选择杆塔'
  const nearby = nearTowers({ title, ask: towersHere })
  void nearby.look()
  const placeOfPhoto = reportPlace(draft, () => nearby.at)
  /** Where he has walked on since his first photo, its tower is among those around that. */
  async function towersHere(at: Position) {
    await draft.ready()
    const made = placeOfPhoto()
    const places = made && !isNear(made, at) ? [made, at] : [at]
    async function around(search: (place: Position) => Promise<Tower[]>) {
      const found = await Promise.all(places.map(search))
      return [...new Map(found.flat().map(tower => [tower.id, tower])).values()]
    }
    // without signal the phone may know the towers of one place only
    const known = async (place: Position) => (await storedTowersNear(place)).map(asTower)
    return orOnPhone(
      () => around(place => towersNear(place, near)),
      () => around(known),
    )
  }
  let lastFix: Position | undefined
  const state = reactive({
    view: 'report' as 'report' | 'defects',
    /** The towers that the user answers for. */
    allTower: [] as ReportTower[],
    /** How many records there are at the tower. */
    dangerCount: undefined as number | undefined,
  })

  const ownTowers = loadOnce(async () => {
    const towers = await findOwnTowers()
    state.allTower = towers ?? []
    // after a refusal the next tap asks again
    return !!towers
  })

  async function towerDangerCount() {
    const recordTower = draft.form.tower?.id
    state.dangerCount = undefined
    if (!recordTower || !countUrl) return
    // only an aside: told as a time-out, its failure would pass for that of the save which has led here
    const count = await orNothing(http<number>({ method: 'get', url: countUrl, params: { recordTower }, quiet: true }))
    if (count && recordTower === draft.form.tower?.id) state.dangerCount = Number(count.t) || 0
  }
  watch(() => draft.form.tower?.id, towerDangerCount, { immediate: true })

  async function enterTower(tower?: ReportTower) {
    if (!tower) return
    const before = draft.form.tower
    byUser(draft.form).tower = keptOf(tower)
    await offerNewPhotos(before, tower, draft.photos)
  }
  const label = (tower: ReportTower) => tower.towerName
  function report() {
    state.view = 'report'
    // while he looked at his reports, the user may have walked on: the next photo needs a new position
    lastFix = nearby.at ?? lastFix
    nearby.at = undefined
    void nearby.look()
  }
  function defects() {
    state.view = 'defects'
    return list.refresh()
  }

  return Object.assign(state, {
    /** Where the first photo was taken; until that is known, where the user is now, or else where he was last. */
    place: () => placeOfPhoto() ?? lastFix,
    chooseTower: async () => enterTower(await nearby.choose()),
    async chooseAllTower() {
      if (!ownTowers.ready) await busy('加载中', ownTowers.again)
      await enterTower(await pickOne({ title, rows: state.allTower, label }))
    },
    /** Opens the earlier records of the tower, if there are any. */
    async historyDanger(open: (towerId: string) => void) {
      const { tower } = draft.form
      if (!tower) return notice('请先选择杆塔...')
      if (state.dangerCount === undefined) await busy('加载中', towerDangerCount)
      if (state.dangerCount) open(tower.id)
    },
    report,
    defects,
    /**
     * After a report, when the form has begun the next one at the same tower: asks whether the user goes on with it. If
     * not, he gets back to where he came from or, if the form was opened without a tower, to his own reports.
     */
    async askForMore() {
      // he has come from the list of his unsent records, for this one
      if (broughtBack) return back()
      if (await confirm(name, '是否继续上报？', { ok: '确认' })) {
        void towerDangerCount()
        return report()
      }
      if (item) return back()
      // the next report will be about another tower, so the form forgets this one. If it has gone on with an earlier
      // draft, that draft keeps its tower
      if (!draft.resumed) draft.beginNext({ ...draft.form, tower: undefined })
      await defects()
    },
  })
}
export type TowerReport = ReturnType<typeof towerReport>
