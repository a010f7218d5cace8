import { alert, busy } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { returnTo } from '@/core/screens'
import { allPages } from '@/kit/draft/lookUps'
import type { ListedKpi } from './assumed'
import type { Inspection } from './inspection'
import { kpiForm } from './kpiForm'
import { findRecords } from './requests'

const fields = ({ objIds, objNames, signDateStr, remarks }: Inspection, at: Position) => ({
  objIds,
  objNames: encodeURIComponent(objNames),
  signDateStr,
  signDec: remarks,
  remarks,
  location: at.addr,
  // the server has this one pair the other way round
  gpsJd: at.latitude,
  gpsWd: at.lontitude,
  baiduJd: at.baidujd,
  baiduWd: at.baiduwd,
  googleJd: at.googlejd,
  googleWd: at.googlewd,
})

/** An inspection of the KPI with the code `item`, at towers that the user chooses nearby. */
export function thermometryCtrl({ item }: { item: string; kpi?: ListedKpi }) {
  let at: Position
  return kpiForm({
    name: `thermometry_${item}`,
    called: '巡检记录',
    kpiCode: item,
    tower: { label: '杆塔', required: true, several: true },
    stores: 'value',
    notCheckedIn: '请点击签到！',
    tell: (text, kpi) => alert(kpi.name, text),
    url: '/xunjian/addOlvuXjKpiRecord',
    // a fix may take 20 seconds, and without one nothing is sent
    before: async () => (at = await busy('正在定位...', 45_000, () => getPosition())),
    fields: form => fields(form, at),
    listed: ({ signDateStr }) => allPages(page => findRecords(item, signDateStr.slice(0, 7), page)),
    done: () => returnTo('xunjianList', { item }),
  })
}
