import { decodedTwice } from '@/core/decodedTwice'
import { alert, loading, notice } from '@/core/feedback'
import { circuitFields, circuitMembers } from '@/domain/detection/circuitFields'
import { type Field, membersOf } from '@/kit/form'
import { orNothing } from '@/kit/load'
import { heightBetween, rangefinderReadings } from '../crossing/clearance'
import { crossedFields, gradeField, rangefinderFields } from '../crossing/fields'
import { offlineCrossing } from '../crossing/offline'
import {
  type CrossingForm,
  crossingRules,
  crossingSource,
  getTTSH,
  linesOfGrade,
  onlineCrossing,
  type StoredCrossing,
  tower,
} from '../crossing/online'
import { defineKind } from '../definition'
import { closing, type Part, shown } from '../measurement'
import { alwaysEmptying } from '../places'
import { server } from '../server'

// once the grade is chosen, the list of lines opens by itself, and after it the list of towers
const leadingTo = (field: Field<CrossingForm>, next: Field<CrossingForm>): Field<CrossingForm> => ({
  ...field,
  next: () => next,
})
// with the tower, `getTTSH` finds the second circuit that it may carry
const changeTower: Field<CrossingForm> = { ...tower, empties: circuitMembers, changed: getTTSH }
const getLineDatas = leadingTo(
  { ...linesOfGrade(() => void notice('请先选电压等级！', 500)), title: '线路选择' },
  changeTower,
)
const chooseDianYaLevel = leadingTo(
  alwaysEmptying(gradeField<CrossingForm>(server, ['lineId', 'lineName', 'towerId', 'towerNo', ...circuitMembers])),
  getLineDatas,
)

/** Said of a height whose text is no number. */
const noNumber = { ddjl: '导线对地最近距离为数字', bkywgd: '被跨物高度' }
const crossed = crossedFields(crossingSource)
const parts: Part<CrossingForm>[] = [
  {
    title: '跨越物',
    fields: Object.values({
      ...crossed,
      type: leadingTo(crossed.type, crossed.level),
      status: { ...crossed.status, title: '交叉跨越状态' },
    }),
  },
  {
    title: '测量数据',
    fields: [
      { key: 'device', labelKey: 'deviceName', label: '测量仪器', dict: server.dict('JCGL_KYW_DEVICE') },
      ...rangefinderFields(key => void alert('提示', noNumber[key])),
    ],
  },
]

const phoneParts = [{ title: '测量数据', fields: rangefinderFields() }]

export const rangefinder = defineKind<CrossingForm, StoredCrossing>('rangefinder', {
  ...crossingRules,
  measured: () => rangefinderReadings,
  online: onlineCrossing({
    name: 'rangefinder',
    place: [chooseDianYaLevel, getLineDatas, changeTower, ...circuitFields],
    parts: () => parts,
    closing: { ...closing, fields: [shown('deptName', '所属部门'), ...closing.fields] },
    completeForTask: record => orNothing(getTTSH(record)),
    /** Asks again whether the tower carries a second circuit, if no answer came when the tower was chosen. */
    async prepare(record) {
      if (!record.id && !record.isSameTower) await loading(() => orNothing(getTTSH(record)))
    },
    clearance: heightBetween,
    url: '/detectionJcky/saveRecode',
    measured: record => ({
      ...membersOf(record, rangefinderReadings),
      jkjj: heightBetween(record),
      ...decodedTwice({ surveywd: record.surveywd }),
    }),
  }),
  offline: offlineCrossing({ name: 'rangefinder', parts: () => phoneParts, clearance: heightBetween }),
})
