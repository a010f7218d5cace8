import { computed, reactive, shallowRef } from 'vue'
import { context } from '@/core/context'
import { alert, loading, pick } from '@/core/feedback'
import { getRoleList } from '@/core/helpers'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto, onShown } from '@/core/screens'
import type { Flow } from '@/domain/danger/dangerRecord'
import { loadOnce } from '@/kit/load/loadOnce'
import type { StoredFile } from '@/kit/record/storedFiles'
import { auditStep } from './audit'
import { flowRecord, offeredTypes } from './flowRecord'
import {
  type Case,
  type DossierType,
  get,
  getAudits,
  getDangerFlows,
  getDangerRecord,
  getDangerRecordFiles,
  getRows,
  picturesOf,
} from './requests'

export type CaseParams = { id: string; item?: string } | { id?: undefined; item: string }

/** A part of the page: it is filled by its own answer, and fails alone. */
function part<R>(load: () => Promise<R[]>) {
  const rows = shallowRef<R[]>([])
  const state = loadOnce(async () => (rows.value = await load()))
  return reactive({ rows, state })
}

/** One case with all that has been gathered on it; its audit step is taken here too. */
export function dangerRecordDetailsCtrl(params: CaseParams) {
  const id = params.id ?? params.item
  const record = shallowRef<Case>({ id })
  let shown = false
  const found = loadOnce(async () => {
    const known = await getDangerRecord(id)
    // asked for again, an answer without it leaves the case, and what is being written on it, in sight
    if (!known) return shown
    shown = true
    record.value = known
    void types.state.again()
  })
  const flowList = part(() => getRows<Flow>('/olvuHiddenDangerYJ/getDangerRecordFlows', { dangerId: id }))
  const files = part(() => getDangerRecordFiles(id))
  const pics = part(async () => asList((await http<StoredFile[]>(picturesOf(id))).t))
  const tailDangerList = part(() => getDangerFlows(id))
  const flowPics = part(async () => {
    const answer = await get<StoredFile[]>('/olvuHiddenDangerYJ/getAllFlowPics', { opid: id }, 10_000)
    return ok(answer, '1') ? asList(answer.t) : []
  })
  const flows = part(() => getAudits(id))
  const types = part(async () => {
    const typeId = record.value.defectType
    return typeId ? getRows<DossierType>('/olvuHiddenDangerYJ/getDangerFileTypes', { typeId }) : []
  })
  const myRoles = shallowRef<string[]>([])
  const roles = loadOnce(async () => {
    const held = await getRoleList(context.user.id)
    myRoles.value = asList(held).map(({ enname }) => enname)
    return !!held
  })
  const holds = (role?: string) => found.ready && !!role && myRoles.value.includes(role)

  /** A flow record or a dossier file has been added: the dossier, and with it the case, has moved on. */
  function renew() {
    void found.again()
    for (const { state } of [flowList, files, tailDangerList, flowPics, flows]) void state.again()
  }
  onShown(renew)
  const offered = () => {
    const known = files.state.ready && !files.state.failed
    return offeredTypes(record.value.defectType, types.rows, known ? files.rows : undefined)
  }

  return {
    record,
    found,
    roles,
    parts: { flowList, files, pics, tailDangerList, flowPics, flows, types },
    flow: flowRecord(id, offered, renew),
    audit: auditStep(record, holds),
    renew,
    state: reactive({
      currentNode: computed(() => flows.rows.at(-1)?.nextNode),
      /** It is closed, and its dossier still has to be completed. */
      dossierOwed: computed(() => {
        const { taskDefinitionKey, guage, dangerRange } = record.value
        return taskDefinitionKey === 'ybh' && String(guage) !== '100' && String(dangerRange) !== '4'
      }),
      mayDispatch: computed(() => holds('pqrwyj')),
      mayFillIn: computed(() => record.value.taskDefinitionKey === 'jldj' && (holds('aqy') || holds('dby'))),
    }),
    async chooseFileType() {
      if (!record.value.defectType) return alert('提示', '隐患未分类无法上传！')
      if (!types.rows.length) await loading(types.state.again)
      const item = await pick('', types.rows, type => type.name)
      if (item) goto('recordFiles', { id, item })
    },
  }
}
