import { getNowDate } from '@/core/dates'
import { componentText } from '@/core/decodedTwice'
import { alert, busy, confirm } from '@/core/feedback'
import { completePosition, type Position } from '@/core/position'
import { returnTo } from '@/core/screens'
import { placeNow } from '@/domain/towers/nearChoice'
import { spokenTime } from '@/kit/dates/format'
import { enterInto } from '@/kit/form'
import { allPages } from '@/kit/list'
import type { ListedKpi } from './assumed'
import type { Inspection } from './inspection'
import { kpiForm } from './kpiForm'
import { findRecords } from './requests'

const ownParams = ({ objIds, objNames, signDateStr, remarks, at }: Inspection) => ({
  objIds,
  objNames: componentText(objNames),
  signDateStr,
  signDec: remarks,
  remarks,
  location: at?.addr,
  // in this pair the server takes the latitude for `gpsJd`, whatever the names say
  gpsJd: at?.latitude,
  gpsWd: at?.lontitude,
  baiduJd: at?.baidujd,
  baiduWd: at?.baiduwd,
  googleJd: at?.googlejd,
  googleWd: at?.googlewd,
})

/** A place that was noted without signal, with its address. */
export const addressed = ({ latitude, lontitude }: Position) =>
  completePosition({ latitude: Number(latitude), longitude: Number(lontitude) })
/** What could not leave the phone at the tower is sent from the office: the place stays, and only gets its address there. */
async function notePlace(form: Inspection) {
  if (!form.at) enterInto(form, { at: await placeNow() })
  if (!form.at!.addr) enterInto(form, { at: await addressed(form.at!) })
  return true
}

/** An inspection that the user makes of his own accord, at towers nearby. `item` is the code of its KPI. */
export function thermometryCtrl({ item }: { item: string; kpi?: ListedKpi }) {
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
    prepare: form => busy('正在定位...', () => notePlace(form)),
    ownParams,
    listed: ({ signDateStr }) => allPages(page => findRecords(item, signDateStr.slice(0, 7), page)),
    leave: () => returnTo('xunjianList', { item }),
  })
}
