import { reactive } from 'vue'
import type { DictItem } from '@/core/dicts'
import { loading, once, pick, showToastTop } from '@/core/feedback'
import type { Params } from '@/core/http'
import { asList } from '@/core/locals'
import type { Line, Tower } from '@/domain/towers/records'
import { orNothing, unrefusedBare } from '@/kit/load'
import { pickAmong } from '@/kit/pick/pickRows'
import { searchTowers } from '../shared/towerSearch'

const get = <T>(url: string, params: Params) => loading(() => unrefusedBare<T>({ method: 'get', url, params }))

/** The tower that a track is to lead to: chosen by voltage, line and number, or found by its name. */
export function trackTarget() {
  const target = reactive({
    aimTower: undefined as Tower | undefined,
    dianyaList: [] as DictItem[],
    voltageGrade: '',
    dianyadengjiStr: '',
    towerNameSouSuo: '',
  })
  const setLevel = ({ value, label }: DictItem) =>
    Object.assign(target, { voltageGrade: value, dianyadengjiStr: label })

  // `/bas/getAllLine` gives the voltage levels for status 2, and the lines of one level for status 1

  /** Loads the voltage levels, if an earlier try has not: it may have failed without signal. */
  async function loadLevels() {
    if (target.dianyaList.length) return
    target.dianyaList = asList((await get<{ dianyaList?: DictItem[] }>('/bas/getAllLine', { status: 2 })).dianyaList)
    if (target.dianyaList.length) setLevel(target.dianyaList[0])
  }
  async function changeDianyadengji() {
    await loadLevels()
    const level = await pick('电压等级', target.dianyaList, ({ label }) => label)
    if (!level) return
    setLevel(level)
    await getDatas()
  }
  /** The user chooses a line of that voltage, and one of its towers. */
  async function getDatas() {
    // the lines can be chosen without the levels: then those of all levels are listed
    await orNothing(loadLevels())
    const { voltageGrade } = target
    const { lineList } = await get<{ lineList?: Line[] }>('/bas/getAllLine', { status: 1, voltageGrade })
    const line = lineList && (await pickAmong('线路选择', asList(lineList), ({ lineName }) => lineName))
    if (!line) return
    const towers = asList(await get<Tower[]>('/bas/getTowerByTowerName', { lineId: line.id }))
    if (!towers.length) return showToastTop('该线路下没有杆塔')
    await chooseAmong(towers, tower => tower.towerNo ?? '')
  }
  async function queryTowerByName() {
    const towers = await searchTowers(target.towerNameSouSuo)
    if (towers.length) await chooseAmong(towers, tower => tower.towerName)
  }
  async function chooseAmong(towers: Tower[], label: (tower: Tower) => string) {
    const tower = await pickAmong('杆塔选择', towers, label)
    if (tower) target.aimTower = tower
  }

  return Object.assign(target, { loadLevels, changeDianyadengji, getDatas, queryTowerByName: once(queryTowerByName) })
}
export type Target = ReturnType<typeof trackTarget>
