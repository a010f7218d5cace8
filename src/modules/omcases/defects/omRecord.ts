import { confirm, loading, once, showToastTop } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { leave } from '@/core/screens'
import { defectLabels } from '@/domain/classification/classification'
import { recordMark } from '@/domain/danger/attachments'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { gradeNamed } from '@/domain/danger/grades'
import type { RecordKind } from '@/domain/review/reviewKind'
import type { ShownRecord } from '@/domain/review/shownRecord'
import { recordTrail } from '../trail'
import { recordIn } from '@/kit/list'
import { type Field, membersOf, showsTheSame } from '@/kit/form'
import { unlessLost, unrefused } from '@/kit/load'

// What the reviews of both workflows share.

/** How a record and its files are loaded from this address. */
export const recordAt = (url: string, params?: Params): Pick<RecordKind, 'load' | 'mark' | 'filed'> => ({
  load: id => unrefused<DangerRecord>({ method: 'get', url, params: { id, ...params } }),
  mark: recordMark,
  filed: { detailAt: url, deleteAt: '/danger/deletePicNew', staysOnServer: true },
})

export function defectFacts(record: DangerRecord) {
  const levels = ['sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx'] as const
  return [
    ...levels.map(level => [defectLabels[level], record[`${level}str`] ?? record[`${level}Str`]] as const),
    ['等级', gradeNamed(record.dangerRangeStr)],
    ['发现人', record.empName],
    ['发现时间', record.recordStartTimeStr],
    ['发现位置', record.recordPosition],
    ['当前环节', record.task?.name],
  ] as const
}

/** What a reviewer asks for to have the defect repaired. */
export const materialFields = [
  { key: 'materName', label: '物资名称' },
  { key: 'materType', label: '物资型号' },
  { key: 'materAmount', label: '数量' },
  { key: 'materSpeciParams', label: '规格参数' },
  { key: 'materRemarks', label: '备注' },
] as const satisfies readonly Field<Record<string, string>>[]
export type Materials = Record<(typeof materialFields)[number]['key'], string>
/** A defect, with what its last reviewer has asked for. */
export type ReviewedDefect = DangerRecord & Partial<Materials>
const materialMembers = materialFields.map(({ key }) => key)
export const noMaterials = () => membersOf<Partial<Materials>>({}, materialMembers) as Materials
/** What the reviewer before has asked for: the next one sends these members too, and would empty them. */
export const materialsOf = (record: ReviewedDefect) => membersOf(record, materialMembers) as Materials

interface WaysOptions {
  /** The title of the screen. */
  title: () => string
  /** The request that takes a decision. */
  save: string
  /** A decision also lowers the user's to-do counts on the server. */
  backlog: boolean
}
/** The ways from a review to the next record: deciding this one, deleting it, or passing it over. */
export function waysOn(shown: ShownRecord, options: WaysOptions) {
  const { state, kind } = shown
  const trail = recordTrail({ ...options, show: shown.fxrecord })
  /** The server no longer has the record: an earlier deletion had succeeded, and its answer got lost. */
  async function isGone({ id }: DangerRecord) {
    const detail = { method: 'get', url: kind.filed!.detailAt, params: { id } } as const
    // null: the status of success of this request is not known
    return recordIn(await http<DangerRecord | undefined>(detail), null).rows?.length === 0
  }
  return {
    trail,
    nextShenHe: () => leave(trail.nextShenHe),
    async updateStep(title: string, params: Params) {
      if ((await shown.tracking.savedBefore(title)) && (await confirm(title, '确定保存？')))
        await shown.sendStep(options.save, params)
    },
    deleteDanger: once(async () => {
      if (!(await confirm('删除', '确认删除', { cancel: '返回' }))) return
      // a record that a colleague has decided since is no longer the user's to delete; or it has come back, corrected
      const { flowsFailed } = state
      const standing = () => [kind.step(state.record), flowsFailed || state.flowList.length]
      if (!(await loading(() => showsTheSame(standing, () => unlessLost(shown.renew()))))) return
      const params = { id: state.record.id }
      const refusal = await loading(async () => {
        const answer = await http({ method: 'get', url: '/defects/deleteDanger', params })
        if (!ok(answer, '1') && !(await isGone(state.record))) return refusalText(answer) || '删除失败，请重试!'
      })
      if (refusal) return showToastTop(refusal)
      shown.close()
      await trail.done(state.record)
    }),
  }
}
