import { context } from '@/core/context'
import { confirm } from '@/core/feedback'
import { ask, returnTo } from '@/core/screens'
import { localDict } from '@/domain/baseData/baseData'
import { stamps, tubeLines } from '@/domain/local/measurements'
import {
  allSizes,
  type Clamp,
  clampCaveat,
  clampChecks,
  crimpParts,
  type Fitting,
  fittings,
  judgeClamp,
  layoutOfGrade,
  mountingFields,
  onConductor,
  savedSizes,
  spanSeparator,
} from '@/domain/measure/clamps'
import { remarks, shown } from '@/domain/measure/measurement'
import { alwaysEmptying, lineField, spanField } from '@/domain/measure/places'
import { localForm, type Place } from '../frame/localForm'
import { phone } from '../frame/source'
import { columnOf, gradeOfLine } from './columns'

async function linesWithGrades() {
  const lines = await phone.spanLines()
  return lines && Promise.all(lines.map(async line => ({ ...line, voltageGrade: await gradeOfLine(line.lineId) })))
}
const closing = {
  title: '其他',
  fields: [shown<Clamp>('examinerName', '测量人'), shown<Clamp>('inspectionDate', '测量时间'), remarks],
}

export function offline_addTubeLineCtrl({ status, at }: { status: Fitting; at?: Place<Clamp> }) {
  // on a conductor the line's voltage decides which sizes are measured
  const followingFromLine = onConductor(status) ? (['askedGrade', 'askedGradeName', ...allSizes] as const) : []
  const line = alwaysEmptying<Clamp>({
    ...lineField<Clamp>(linesWithGrades, followingFromLine),
    changed(record) {
      if (onConductor(status)) record.checkType = layoutOfGrade(record.voltageGrade)
    },
  })
  const head = [
    { title: '测量位置', fields: [line, spanField<Clamp, { id: string }>(phone, spanSeparator)] },
    { title: '安装', fields: mountingFields(status, { dict: localDict }) },
  ]
  /** The ground wire's sleeve is only located: it has no sizes, and no verdict. */
  const isJudged = status !== '4'

  return localForm<Clamp>({
    title: fittings[status],
    draft: `offline_addTubeLine_${status}`,
    fresh: { examinerName: context.user.empName },
    parts: record => [...head, ...crimpParts(status, record), closing],
    checks: record => clampChecks(status, record),
    caveat: record => clampCaveat(status, record),
    corner: { label: '我的记录', run: () => ask('offline_tubeLineList', { status }) },
    at,
    judge: isJudged ? record => judgeClamp(status, record) : undefined,
    confirm: isJudged ? undefined : () => confirm('温馨提示', '确定提交吗?'),
    saving: '保存中！',
    rows(record, verdict, time) {
      const sizes = savedSizes(status, record)
      return [
        tubeLines.insert({
          ...stamps(time),
          status,
          line_id: record.lineId,
          tower_id: record.towerId,
          install_phase: record.installPhase,
          install_line: record.installLine ?? '',
          install_position: '',
          spacer_distance: record.spacerDistance ?? '',
          clamp_outle: '',
          overhang_clamped: '',
          opposite_crimping: record.oppositeCrimping ?? '',
          ...Object.fromEntries(allSizes.map(size => [columnOf(size), sizes[size]])),
          is_qualified: verdict?.code ?? '',
          remarks: record.remarks ?? '',
        }),
      ]
    },
    toList: () => returnTo('offline_tubeLineList', { status }),
  })
}
