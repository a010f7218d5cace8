import { computed, reactive, shallowRef } from 'vue'
import { context } from '@/core/context'
import { confirm, once } from '@/core/feedback'
import { goto, onShown } from '@/core/screens'
import { isSafeToDelete } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { hasRole, type SceneRef } from '../projectRoles'
import { type Edition, ofCompany, ofScene, ofType } from './editions'
import { deleteRecord, getDetails, isOpen, nodesOf, type SafetyRecord } from './requests'

interface Options {
  /** These two are also asked for before the record is loaded. */
  title: (record?: SafetyRecord) => string
  edition: (record?: SafetyRecord) => Edition
  mayGoOn?: () => boolean
  /** Opens the photos of a record that has no checklist ("顺序拍照"). */
  showPhotos?: (record: SafetyRecord) => unknown
  mayDelete?: (record: SafetyRecord) => boolean
  /** Asked before the record is deleted. */
  question?: string
}
/** One supervision record, with what was found at each node. */
function details(id: string, { title, edition, mayGoOn, showPhotos, mayDelete, question = '确认删除' }: Options) {
  const { family } = edition()
  const record = shallowRef<SafetyRecord>()
  async function load() {
    const latest = await getDetails(family, id)
    if (latest) record.value = latest
    return !!latest
  }
  const state = loadOnce(load)
  // the user comes back from another screen, where he may have gone on with the record
  onShown(() => void state.again())
  const hasOnlyPhotos = () => !!showPhotos && !!record.value && !record.value.lastNode && !nodesOf(record.value).length
  const toList = () => edition(record.value).toList()
  return reactive({
    title: computed(() => title(record.value)),
    state,
    record,
    toList,
    unfinished: computed(() => !!record.value && isOpen(record.value) && !hasOnlyPhotos() && (mayGoOn?.() ?? true)),
    goNextStep: () => edition(record.value).goOn(id),
    /** The button of a record that has only photos. One that is not finished is gone on with there. */
    photosLabel: computed(() => hasOnlyPhotos() && (isOpen(record.value!) ? '继续拍照' : '查看照片')),
    showPhotos: () => showPhotos?.(record.value!),
    deletable: computed(() => !!record.value && !!mayDelete?.(record.value)),
    deleteCurrentRecord: once(async () => {
      if (!(await confirm('温馨提示', question))) return
      const shows = () => [record.value!.status, record.value!.lastNode]
      if ((await isSafeToDelete(shows, load)) && (await deleteRecord(family, id))) toList()
    }),
  })
}
export type DetailsScreen = ReturnType<typeof details>

export const aqgkRecordDetailsCtrl = ({ item }: { item: string }): DetailsScreen =>
  details(item, {
    title: () => '监督详情',
    edition: ofCompany,
    // the list also shows colleagues' records
    mayDelete: ({ userId }) => userId === context.user.id,
    question: '请仔细确认是否删除该记录！！！',
  })

const typeTitles: Record<string, string> = { 1: '巡视作业内容', 2: '检修作业内容' }
export const aqgkDetailsCtrl = ({ item }: { item: string }): DetailsScreen =>
  details(item, {
    title: record => typeTitles[record?.type ?? ''] ?? '作业内容',
    edition: record => ofType(record?.type ?? '1'),
    showPhotos: ({ id, type = '1', remark = '', status }) =>
      goto('xunshiSbChakan', { item: { id, type, remark, status } }),
  })

export const aqgkDetails2Ctrl = ({ item, scene }: { item: string; scene: SceneRef }): DetailsScreen =>
  details(item, {
    title: () => '监督详情',
    edition: () => ofScene(scene),
    mayGoOn: () => hasRole('xcgl'),
    mayDelete: () => hasRole('xcgl'),
  })
