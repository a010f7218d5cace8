import { alert } from '@/core/feedback'
import { getPosition } from '@/core/position'
import { returnTo } from '@/core/screens'
import type { ListedKpi } from './assumed'
import { type Inspection, kpiForm, type Sent } from './kpiForm'
import { findRecords } from './requests'

async function fields({ objIds, objNames, signDateStr, remarks }: Inspection) {
  const at = await getPosition()
  return {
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
  }
}

/** A record is known again by the name of its photo, among those of the month of its check-in. */
async function isListed(code: string, { signPic, signDateStr }: Sent) {
  for (let page = 1; ; page++) {
    const { rows, more } = await findRecords(code, signDateStr.slice(0, 7), page)
    if (rows.some(record => record.signPic?.endsWith(signPic))) return true
    if (!more) return false
  }
}

/** An inspection of the KPI with the code `item`, at towers that the user chooses nearby. */
export const thermometryCtrl = ({ item }: { item: string; kpi?: ListedKpi }) =>
  kpiForm({
    name: `thermometry_${item}`,
    kpiCode: item,
    tower: { label: '杆塔', required: true, several: true },
    stores: 'value',
    notCheckedIn: '请点击签到！',
    tell: (text, kpi) => alert(kpi.name, text),
    url: '/xunjian/addOlvuXjKpiRecord',
    fields,
    arrived: sent => isListed(item, sent),
    done: () => returnTo('xunjianList', { item }),
  })
