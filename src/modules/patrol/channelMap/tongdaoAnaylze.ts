import { reactive, ref } from 'vue'
import { saveSetting, setting } from '@/core/locals'
import { dayRange } from '@/kit/dates/dayRange'
import { monthStrip } from '@/kit/dates/monthStrip'
import { pagedList } from '@/kit/list/pagedList'
import { serverPage } from '@/kit/list/serverPage'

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
  // a chosen day counts from the next load on; until then no figures of other days stand below it
  const forget = () => Object.assign(datas, { rows: [], loaded: false })
  const range = dayRange({ since: 'month', changed: forget })
  const days = () => `${range.from} ${range.to}`
  /** The days that the running load asks for. */
  let loadedDays = ''
  const lineName = ref('')

  const datas = pagedList<ChannelStatistics>(load, {
    renewed() {
      if (loadedDays !== days()) forget()
    },
  })
  async function load() {
    loadedDays = days()
    const { xunshiType, tongjiType } = queryParams
    const params = {
      xunshiType,
      tongjiType,
      lineName: tongjiType === 2 && lineName.value.trim() ? lineName.value : undefined,
      ...(xunshiType === 1 && { monthStr: strip.time }),
      ...(xunshiType === 2 && { startDateStr: range.from, endDateStr: range.to }),
    }
    const url = '/xunshi/tongdaoAnaylzeData'
    return serverPage<ChannelStatistics>(1, { method: 'get', url, params, timeout: 150_000, success: null })
  }
  function loadData() {
    // figures of another month would be taken for those of this one
    return datas.restart()
  }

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
