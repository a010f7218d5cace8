import { reactive, ref } from 'vue'
import type { Params } from '@/core/http'
import { saveSetting, setting } from '@/core/locals'
import { whenOutdated } from '@/core/renewal'
import { dayRange } from '@/kit/dates/dayRange'
import { monthStrip } from '@/kit/dates/monthStrip'
import { pagedList, serverPage, whenErased } from '@/kit/list'

declare module '@/core/locals' {
  interface Settings {
    queryParams_tongdao: Query
  }
}

export interface ChannelStatistics {
  /** A team or a line. */
  name: string
  totalNum: number | string
  finishNum: number | string
}
interface Query {
  /** 1: the periodic patrols of a month; 2: the patrols by task of a period. */
  xunshiType: number
  /** 1 by team, 2 by line. */
  tongjiType: number
}

/** How far the channels were patrolled. */
export function tongdaoAnaylzeCtrl() {
  const queryParams = reactive<Query>({ xunshiType: 1, tongjiType: 1, ...setting('queryParams_tongdao') })
  const strip = monthStrip(loadData)
  // when the user changes the days, the old figures disappear; a tap on "查询" loads the new ones
  const clearFigures = () => Object.assign(datas, { rows: [], loaded: false })
  const range = dayRange({ since: 'month' })
  range.onChoice(how => {
    if (how !== 'newDay') clearFigures()
    else if (queryParams.xunshiType === 2) return loadData()
  })
  /** The days that the figures are about. Empty for periodic patrols, whose figures are about a month. */
  const days = () => (queryParams.xunshiType === 2 ? `${range.from} ${range.to}` : '')
  /** What the latest load has asked for: a renewal asks for the same. */
  let loaded = { days: '', name: '', params: {} as Params }
  const lineName = ref('')

  const datas = pagedList<ChannelStatistics>(load, {
    renewed() {
      // the user has changed the days while the figures were on their way
      if (loaded.days !== days()) clearFigures()
    },
  })
  function chosenParams() {
    const { xunshiType, tongjiType } = queryParams
    return {
      xunshiType,
      tongjiType,
      lineName: tongjiType === 2 && lineName.value.trim() ? lineName.value : undefined,
      ...(xunshiType === 1 && { monthStr: strip.time }),
      ...(xunshiType === 2 && { startDateStr: range.from, endDateStr: range.to }),
    }
  }
  async function load(_: number, isAgain: boolean) {
    if (!isAgain) loaded = { days: days(), name: lineName.value, params: chosenParams() }
    const url = '/xunshi/tongdaoAnaylzeData'
    const { params } = loaded
    return serverPage<ChannelStatistics>(1, { method: 'get', url, params, timeout: 150_000, success: null })
  }
  /** Loads the figures. The old ones go at once, or they would be taken for those of the new month. */
  function loadData() {
    return datas.restart()
  }

  whenErased(
    () => lineName.value,
    () => loaded.name,
    loadData,
  )
  whenOutdated(datas.renew)

  function change(part: Partial<Query>) {
    Object.assign(queryParams, part)
    saveSetting('queryParams_tongdao', queryParams)
    return loadData()
  }
  return {
    queryParams,
    strip,
    range,
    lineName,
    datas,
    loadData,
    changXunshiType: (xunshiType: number) => change({ xunshiType }),
    changeTongjiType: (tongjiType: number) => change({ tongjiType }),
  }
}
