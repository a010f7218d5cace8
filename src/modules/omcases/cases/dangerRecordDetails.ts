import { computed, reactive, ref, shallowRef } from 'vue'
import { alert, loading as whileLoading, pick } from '@/core/feedback'
import { asList } from '@/core/locals'
import { goto, onShown, openedFor } from '@/core/screens'
import type { Flow } from '@/domain/danger/dangerRecord'
import { ownRoles } from '@/domain/review/ownRoles'
import { loadOnce, orNothing, unlessLost, unrefused } from '@/kit/load'
import type { StoredFile } from '@/kit/record/storedFiles'
import { auditStep } from './audit'
import { flowRecord, hasOrder, offeredTypes } from './flowRecord'
import {
  type Case,
  type DossierType,
  getAudits,
  getDangerFlows,
  getDangerRecord,
  getDangerRecordFiles,
  getRows,
  picturesOf,
} from './requests'

export type CaseParams = { id: string; item?: string } | { id?: undefined; item: string }

/** A part of the page, with a request of its own: where that fails, the others are still shown. */
function part<R>(load: () => Promise<R[]>) {
  const rows = shallowRef<R[]>([])
  const state = loadOnce(async () => (rows.value = await load()))
  return reactive({ rows, state })
}

/** One case with all that has been gathered on it; its audit step is taken here too. */
export function dangerRecordDetailsCtrl(params: CaseParams) {
  const id = params.id ?? params.item
  const record = shallowRef<Case>({ id })
  const tab = ref<'case' | 'flow' | 'dossier' | 'audit'>('case')
  let isShown = false
  const flows = part(() => getAudits(id))
  const loading = loadOnce(async () => {
    // the audits tell whether what a reviewer has begun to write is for this turn of the case: the page opens with them
    const [details] = await Promise.all([getDangerRecord(id), isShown || orNothing(flows.state.again())])
    // a renewal that fails leaves the case, and what the user is writing about it, in sight
    if (!details) return isShown
    // `types` was loaded before the class of the case was known, and is empty: the page waits for the real ones
    if (!isShown) types.state.ready = false
    isShown = true
    record.value = details
    void types.state.again()
  })
  // three histories: `flowList` is shown as "办理记录", `tailDangerList` as "处理记录", `flows` as "审核过程"
  const flowList = part(() => getRows<Flow>('/olvuHiddenDangerYJ/getDangerRecordFlows', { dangerId: id }))
  const files = part(() => getDangerRecordFiles(id))
  const pics = part(async () => asList(await unrefused<StoredFile[]>(picturesOf(id))))
  const tailDangerList = part(() => getDangerFlows(id))
  const flowPics = part(async () => {
    const request = { method: 'get', url: '/olvuHiddenDangerYJ/getAllFlowPics', params: { opid: id } } as const
    return asList(await unrefused<StoredFile[]>({ ...request, timeout: 10_000 }))
  })
  const types = part(async () => {
    const typeId = record.value.defectType
    return typeId ? getRows<DossierType>('/olvuHiddenDangerYJ/getDangerFileTypes', { typeId }) : []
  })
  const roles = ownRoles()
  const holds = (role?: string) => loading.ready && roles.has(role)

  /** Loads the case and its parts again: a new flow record or dossier file may have moved the case on. */
  function renew() {
    void loading.again()
    for (const { state } of [flowList, files, tailDangerList, flowPics, flows]) void state.again()
  }
  onShown(renew)
  const offered = () => offeredTypes(record.value.defectType, types.rows, files.state.ready ? files.rows : undefined)
  const flow = flowRecord(id, {
    offered,
    async renewOffered() {
      if (!hasOrder(record.value.defectType)) return
      const before = files.rows.length
      await unlessLost(files.state.again())
      // where a colleague has filed a document, the user is told to check: the page shows what that colleague has done
      if (files.rows.length !== before) for (const { state } of [tailDangerList, flowPics]) void state.again()
    },
    saved: renew,
  })
  // the user has come for it from the unsent records
  if (flow.draft.keptAs() === openedFor().life.broughtBack) tab.value = 'flow'

  return {
    tab,
    record,
    loading,
    roles,
    parts: { flowList, files, pics, tailDangerList, flowPics, flows, types },
    flow,
    audit: auditStep(record, {
      state: loading,
      holds,
      async savedBefore(title) {
        const isSaved = await flow.savedBefore(title)
        // what the record of his work lacks is entered there
        if (!isSaved) tab.value = 'flow'
        return isSaved
      },
      audits: () => (flows.state.ready && !flows.state.failed ? flows.rows : undefined),
    }),
    renew,
    state: reactive({
      currentNode: computed(() => flows.rows.at(-1)?.nextNode),
      /** It is closed, and its dossier still has to be completed. */
      dossierOwed: computed(() => {
        const { taskDefinitionKey, guage, dangerRange } = record.value
        const isClosed = taskDefinitionKey === 'ybh'
        const needsDossier = String(dangerRange) !== '4' // graded "其他"
        return isClosed && needsDossier && String(guage) !== '100'
      }),
      mayDispatch: computed(() => holds('pqrwyj')),
      /** At the step of the liaison, the safety and the power-protection officer fill in the particulars. */
      mayFillIn: computed(() => record.value.taskDefinitionKey === 'jldj' && (holds('aqy') || holds('dby'))),
    }),
    async chooseFileType() {
      if (!record.value.defectType) return alert('提示', '隐患未分类无法上传！')
      if (!types.rows.length) await whileLoading(types.state.again)
      const item = await pick('', types.rows, type => type.name)
      if (item) goto('recordFiles', { id, item })
    },
  }
}
