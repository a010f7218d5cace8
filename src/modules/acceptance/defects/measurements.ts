import { asList } from '@/core/locals'
import { gotoNamed } from '@/core/screens'
import type { YsDefect } from '@/domain/acceptance/defect'

interface Measured {
  id?: string
  status?: string
  businessType?: string
  jckyRanging?: object
  jckyRecord?: object
  inspectionDate?: string
}
type Form = readonly [name: string, state: string]
const clamps: Record<string, Form> = {
  1: ['导线耐张线夹', 'editTubeLine'],
  2: ['导线接续管', 'editTubeLinexj'],
  3: ['地线耐张线夹', 'editTubeLinedn'],
  4: ['地线接续管', 'editTubeLinedj'],
}
/** By a defect's `guage`: the list that such measurements come in, and the form of one. */
const kinds: Record<string, [list: string, form: (record: Measured) => Form | undefined]> = {
  1: ['detectionClresistanceList', () => ['接地电阻', 'editLineResistance']],
  2: ['towerSlantList', () => ['杆塔倾斜', 'editTowerSlant']],
  3: ['timeSpanList', () => ['次档距', 'editTimeSpan']],
  4: ['tubeLineList', ({ status }) => clamps[String(status)]],
  5: [
    'facheLineList',
    one => (String(one.businessType) === '1' ? ['孤立档弧垂', 'editSolitaryLine'] : ['档端法弧垂', 'editFacheLine']),
  ],
  6: ['fallochiLineList', () => ['跨档法弧垂', 'editFallochiLine']],
  8: ['boltRateList', () => ['螺栓紧固率', 'editBoltRate']],
  9: [
    'detectionJckyList',
    one => (one.jckyRecord ? ['交叉跨越', 'editJckyRecord'] : one.jckyRanging && ['交叉跨越', 'editDetectionJcky']),
  ],
  F: ['basicInspectList', () => ['基础检查', 'basicInspectDetail']],
}

export interface Measurement {
  kind: string
  name: string
  state: string
  item: Measured
  /** It follows an earlier one of its kind: it was taken for a re-check. */
  again: boolean
}
/** The measurements behind a defect that a form can show, the latest of each kind last. */
export const measurementsOf = (defect: YsDefect) =>
  Object.entries(kinds).flatMap(([kind, [list, formOf]]) =>
    asList(Reflect.get(defect, list) as Measured[]).flatMap((item, at): Measurement[] => {
      const form = formOf(item)
      return form ? [{ kind, name: form[0], state: form[1], item, again: at > 0 }] : []
    }),
  )

/** Shows one ("3"), or begins its re-check ("4"), which ends at a tower's defects when `tzType` is "001". */
export const openMeasurement = ({ kind, state, item }: Measurement, type: '3' | '4', tzType?: string) =>
  gotoNamed(state, kind === 'F' ? { item } : { item, type, ...(tzType && { tzType }) })
