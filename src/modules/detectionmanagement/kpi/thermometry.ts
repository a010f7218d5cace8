import { getNowDate } from '@/core/dates'
import { componentText } from '@/core/decodedTwice'
import { alert, busy, confirm } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { returnTo } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { allPages } from '@/kit/list'
import type { ListedKpi } from './assumed'
import type { Inspection } from './inspection'
import { kpiForm } from './kpiForm'
import { findRecords } from './requests'

const ownParams = ({ objIds, objNames, signDateStr, remarks }: Inspection, at: Position) => ({
  objIds,
  objNames: componentText(objNames),
  signDateStr,
  signDec: remarks,
  remarks,
  location: at.addr,
  // in this pair the server takes the latitude for `gpsJd`, whatever the names say
  gpsJd: at.latitude,
  gpsWd: at.lontitude,
  baiduJd: at.baidujd,
  baiduWd: at.baiduwd,
  googleJd: at.googlejd,
  googleWd: at.googlewd,
})

/** An inspection that the user makes of his own accord, at towers nearby. `item` is the code of its KPI. */
export function thermometryCtrl({ item }: { item: string; kpi?: ListedKpi }) {
  let at: Position
  return kpiForm({
    draftName: `thermometry_${item}`,
    kpiCode: item,
    tower: { label: '杆塔', required: true, several: true },
    stores: 'value',
    notCheckedIn: '请点击签到！',
    tell: (text, kpi) => alert(kpi.name, text),
    url: '/xunjian/addOlvuXjKpiRecord',
    async confirm({ signDateStr }) {
      // the form has come back from an earlier day, and may be about another tower by now
      const isOld = !signDateStr.startsWith(getNowDate())
      const question = `签到时间为${spokenTime(signDateStr)}，确定提交吗？`
      return !isOld || confirm('提示', question, { ok: '提交', cancel: '返回填写' })
    },
    // finding the position may take 20 seconds; if it fails, nothing is sent
    async prepare() {
      at = await busy('正在定位...', () => getPosition())
      return true
    },
    ownParams: form => ownParams(form, at),
    listed: ({ signDateStr }) => allPages(page => findRecords(item, signDateStr.slice(0, 7), page)),
    leave: () => returnTo('xunjianList', { item }),
  })
}
