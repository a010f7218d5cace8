import { switchTo } from '@/core/screens'
import type { Field } from '@/kit/form'
import * as fields from './fields'
import { steps } from './followUp'
import { isMeasured, judge, type Point } from './judgement'
import type { Earthing, Step } from './requests'

export interface DetailParams {
  item: Earthing
  /** The step whose list has opened it. */
  step: Step
  /** "2" where the problem library or a task has opened the record: it cannot be corrected from there. */
  type?: '2'
}
const titles = { 1: '接地电阻测量详情', 2: '接地电阻改造', 3: '接地电阻验收详情' }

function verdictAt(record: Earthing, point: Point) {
  if (isMeasured(record, point) && judge(record).gaugeflag)
    return fields.storedFailure(record, point) ? '不合格' : '合格'
}
const people = (ofFirst: string): Field<Earthing>[] => [
  { key: 'officeName', label: '班组' },
  { key: 'personName', label: `${ofFirst}负责人` },
  { key: 'weather', label: '天气' },
  { key: 'unit', label: '单位' },
]

/** Leads to the record's next step, or to the correction of a first measurement. */
function buttonOf({ item, step, type }: DetailParams) {
  if (step !== '1') {
    const { name, form } = steps[step]
    return { label: name, tap: () => switchTo(form, { item }) }
  }
  const { id } = item
  // a retrofit writes over the same record: its first measurement can no longer be corrected
  const isCorrectable = item.type === '1' && type !== '2'
  if (!id || !isCorrectable) return undefined
  return { label: '修改', tap: () => switchTo('updateClDetectionClresistance', { item: id }) }
}

/** A stored record with the verdict that was saved. */
export function earthingDetailCtrl(params: DetailParams) {
  const { item, step } = params
  const extra = step === '3' ? { label: '判定', text: verdictAt } : undefined
  // a retrofit and its acceptance write their readings over the first ones, and leave who has led and signed those
  const ofFirst = (item.type ?? '1') === '1' ? '' : '首次测量'
  const measurement = [fields.design, fields.jjxs, ...fields.pointFields({ stored: true, extra }), fields.instrument]
  return {
    title: titles[step],
    sections: [
      { title: '杆塔', fields: [...fields.placeShown, fields.towerType] },
      { title: '测量', fields: item.stantanceStates ? [fields.method, ...measurement] : measurement },
      { title: '其他', fields: [...people(ofFirst), ...fields.times, fields.remarks] },
    ],
    signature: `${ofFirst}签名`,
    verdict: fields.verdicts[item.gaugeflag ?? ''],
    button: buttonOf(params),
  }
}
