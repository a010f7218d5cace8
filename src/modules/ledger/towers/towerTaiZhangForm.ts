import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { alert, busy } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalOr } from '@/core/refusals'
import { asList } from '@/core/locals'
import { dictItems, type Field, fillStored, gaps, passes, renew } from '@/kit/form'
import { keepEntered } from '@/kit/saving'
import type { Section } from '@/kit/form/FormSections.vue'
import { loadOnce } from '@/kit/load'
import { nameChangedSince } from '../applications/changedSince'
import { merge, mode } from '../applications/changes'
import { ledgerChanges } from '../applications/flow'
import { isNewTower, takesItsPlace } from '../applications/enteredTwice'
import { applicationReview, keptName, type LedgerFormParams } from '../applications/review'
import { pmsIdCheck } from '../lines/pmsId'
import { isTaken } from '../verify/towerNumber'
import { isStopped, type LedgerTower, towerSections } from './towerFields'
import { towerModels } from './towerModels'

/** A tower with its extension in the line ledger. */
export interface TowerRecord extends LedgerTower {
  /** The label of `assetProp`. */
  zcxz?: string
  dsjTower: Partial<Record<'lineId' | 'pmsId' | 'pylonModelId' | 'sbState' | 'tyTime' | 'stopTime' | Flag, string>>
}
type Flag = 'isTgjs' | 'isHx' | 'isZj' | 'isZd'
interface FormAnswer {
  basCTower?: Partial<TowerRecord>
  /** The tower that is being replaced. */
  beforeSb?: Partial<TowerRecord>
  voltageGrades?: DictItem[]
}

const titles: Record<string, string> = { [mode.view]: '杆塔详情', [mode.modify]: '杆塔修改' }

const flag = (key: Flag, label: string) => ({ key, label, dict: 'JCGL_YES_NO' })

/** One tower: looked at, or changed by an application that approvers must accept. */
export function towerTaiZhangFormCtrl({ item_detail, tzListType }: LedgerFormParams) {
  const { id = '', lineId, lineName, beforeId, show } = item_detail
  const params = { userId: context.user.id, id, lineId, beforeId }
  const review = applicationReview(item_detail, tzListType)
  const record = reactive<TowerRecord>({ dsjTower: {} })
  /** What an application would change, shown beside the record. */
  const proposed = reactive<Partial<TowerRecord>>({})
  const models = towerModels(params)
  const beforeSb = ref<FormAnswer['beforeSb']>()
  const grades = shallowRef<DictItem[]>([])
  /** The PMS id and the number of a tower that is in the ledger already. */
  let openedPmsId: string | undefined
  let openedNo: string | undefined

  const extensionOf = ({ dsjTower }: Partial<TowerRecord>) => ({ ...(dsjTower ?? { lineId: record.lineId }) })
  async function ask() {
    const what = { method: 'post', url: '/towerTaiZhang/towerFormForTaiZhang', params, timeout: 15000 } as const
    const answer = await http<FormAnswer>(what)
    if (ok(answer, '0')) return answer.t ?? {}
    void alert('提示', refusalOr(answer))
  }
  const state = loadOnce(async () => {
    const answer = await ask()
    if (!answer) return false
    const { basCTower: stored } = answer
    // the ledger no longer has the tower: its form would be empty, and would apply for a new tower
    if (id && !beforeId && !stored) return false
    const tower: Partial<TowerRecord> = review.newRecord ?? stored ?? {}
    fillStored(record, tower)
    if (lineId) Object.assign(record, { lineId, lineName: lineName || record.lineName })
    record.dsjTower = extensionOf(tower)
    beforeSb.value = answer.beforeSb
    grades.value = asList(answer.voltageGrades)
    const isStored = !!record.id && !beforeSb.value
    if (isStored) [openedPmsId, openedNo] = [record.dsjTower.pmsId, record.towerNo]
    const { intoRecord, beside } = review.proposal()
    merge(record, intoRecord)
    merge(record, review.correctedSince(answer.beforeSb))
    merge(proposed, beside)
    if (stored?.pylonModel) models.remember({ id: stored.dsjTower?.pylonModelId ?? '', name: stored.pylonModel })
    if (review.application) void nameProposals(stored)
  })
  const form = keepEntered({ record }, { name: keptName('tower', item_detail), state })
  watch(() => record.dsjTower.pylonModelId, models.findName)

  /** An application holds codes and ids; whoever decides on it reads their names. */
  async function nameProposals(stored: Partial<TowerRecord> = {}) {
    // the label beside a code is the applicant's too, and may be that of another one: the dictionary names what is stored
    if (review.decides) for (const values of [record, proposed]) if (values.assetProp) delete values.zcxz
    const modelsNamed = Promise.all([proposed, stored].map(({ dsjTower }) => models.findName(dsjTower?.pylonModelId)))
    // in the form these two are chosen from `yes_no`; as changes beside it another dictionary names them
    const switches = (['status', 'lockStatus'] as const).filter(key => key in proposed)
    const items = switches.length ? await dictItems('JCGL_IS_TTSH') : []
    for (const key of switches) {
      const code = String(proposed[key] ?? '')
      proposed[key] = items?.find(({ value }) => String(value) === code)?.label ?? code
    }
    await modelsNamed
    if (review.decides) await nameChangedSince(review.application!, sections.value, proposed, stored)
  }

  const identity: Field<TowerRecord>[] = [
    { key: 'lineName', label: '所属线路', readonly: true },
    { key: 'towerName', label: '杆塔名称', required: true, missing: '杆塔名称必填' },
    { key: 'towerNo', label: '杆塔编号', required: true, missing: '杆塔编号必填' },
  ]
  const sections = computed((): Section<TowerRecord>[] => [
    ...towerSections<TowerRecord>({
      identity: [...identity, { key: 'voltageGrade', label: '电压等级', items: grades.value, readonly: true }],
      state: [
        {
          key: 'status',
          label: '是否在运',
          title: '运行状态',
          dict: 'yes_no',
          changed(tower) {
            tower.dsjTower.sbState = tower.status === '0' ? '停运' : '在运'
          },
        },
        { key: 'lockStatus', label: '是否锁定', dict: 'yes_no' },
      ],
      assetProp: { key: 'assetProp', label: '资产性质', dict: 'ASSET_PROP', labelKey: 'zcxz' },
    }),
    {
      title: '台账信息',
      of: 'dsjTower',
      fields: [
        {
          key: 'pylonModelId',
          label: '杆塔型号',
          items: models.names.value,
          choose: models.choose,
          // of many towers the ledger has only the name of their model
          computed: show === mode.view ? ({ pylonModelId }) => pylonModelId || record.pylonModel || '' : undefined,
        },
        { key: 'pmsId', label: 'PMSID' },
        { key: 'sbState', label: '设备状态', readonly: true },
        { key: 'tyTime', label: '投运日期', date: {} },
        { key: 'stopTime', label: '停运日期', date: {} },
        flag('isTgjs', '是否同杆架设'),
        flag('isHx', '是否换相'),
        flag('isZj', '是否转角'),
        flag('isZd', '是否终端'),
      ],
    },
  ])

  const allFields = () => sections.value.flatMap((section): readonly Field<any>[] => section.fields)
  async function proposeAnew() {
    const answer = await ask()
    if (!answer) return false
    merge(proposed, review.proposal().beside)
    await nameProposals(answer.basCTower)
  }
  review.looksAt(proposed, proposeAnew, allFields)
  function isNew() {
    const { lineId: id = '', towerNo = '' } = record
    return isNewTower(towerNo, () => isTaken({ id, towerNo }))
  }
  review.enters(() => {
    if (review.whileRunning) return review.whileRunning(async () => isStopped((await ask())?.basCTower))
    return beforeId ? takesItsPlace(async () => isStopped((await ask())?.beforeSb)) : isNew()
  })

  const changes = ledgerChanges({ form, opened: review.application, shows: review.history, adds: show === mode.add })
  const isPmsIdTaken = pmsIdCheck('/towerTaiZhang/checkPmsRepeat')
  /** The tower as the ledger has it by now, with what its application has proposed. */
  async function loadLatest() {
    const answer = await ask()
    if (!answer) return
    const { basCTower: tower = {} } = answer
    if (!beforeId && !answer.basCTower) return void alert('提示', '该杆塔已不在台账中，无法提交')
    const latest = { ...tower, dsjTower: extensionOf(tower) }
    if (show === mode.replace) {
      // the old tower may have been taken out of service since, which says nothing of the new one
      const { sbState, stopTime } = record.dsjTower
      merge(latest, { status: record.status, dsjTower: { sbState, stopTime } })
    }
    merge(latest, review.proposal().intoRecord)
    return latest
  }
  return {
    title: computed(() => (beforeSb.value ? '杆塔设备更换' : (titles[show] ?? '杆塔新增'))),
    readonly: show === mode.view,
    state,
    record,
    sections,
    proposed,
    review,
    /** Applies for what the user has entered. */
    saveSh: changes.by(async () => {
      // without the server's record there is nothing that could be changed
      if (!state.ready) return
      // no other field is required
      if (!passes(gaps(identity, record), 'alert')) return
      const { pmsId } = record.dsjTower
      if (await isPmsIdTaken({ pmsId, lineId: record.lineId }, openedPmsId)) return
      if (show !== mode.replace && record.towerNo !== openedNo && !(await isNew())) return
      const renewed = () => renew(record, { load: loadLatest, fields: allFields })
      if (review.beginsStored && !(await busy('提交中...', renewed))) return
      const whole = beforeId ? { ...record, beforeId } : record
      await changes.apply({ url: '/towerTaiZhang/checkUpdate', record: whole, show })
    }),
  }
}
