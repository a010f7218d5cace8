import { computed, reactive, shallowRef } from 'vue'
import { returnTo } from '@/core/screens'
import { namesOf } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { type DayReport, getReport, progressOf } from './dayReports'
import { getScene, type Scene, whoOf } from './requests'

interface Options<R> {
  title: string
  load: () => Promise<Partial<R> | undefined>
  facts: (record: Partial<R>) => (readonly [label: string, value: unknown])[]
  /** The titles over the photos from the beginning and from the end of the work. */
  photoTitles: readonly [begin: string, end: string]
  back?: (record?: Partial<R>) => void
}
/** A scene or a daily report, to be read; `FactsPage.vue` draws it. */
function readOnly<R extends { startFiles: string; endFiles: string }>(options: Options<R>) {
  const { title, load, facts, photoTitles, back } = options
  const record = shallowRef<Partial<R>>()
  const pictures = (files?: string) => (files ?? '').split(',').flatMap(filepath => (filepath ? { filepath } : []))
  return reactive({
    title,
    state: loadOnce(async () => {
      record.value = await load()
      return !!record.value
    }),
    facts: computed(() => (record.value ? facts(record.value) : [])),
    strips: computed(() =>
      [record.value?.startFiles, record.value?.endFiles].map((files, at) => ({
        title: photoTitles[at],
        pictures: pictures(files),
      })),
    ),
    back: back && (() => back(record.value)),
  })
}
export type FactsScreen = ReturnType<typeof readOnly>

export function sceneDetailsCtrl({ item }: { item: string }): FactsScreen {
  const [typeName, stateName] = [namesOf('SE_WORK_TYPE'), namesOf('WORK_PROCESS')]
  const who = shallowRef({ deptName: '', userName: '' })
  return readOnly<Scene>({
    title: '现场详情',
    async load() {
      const scene = await getScene(item)
      if (scene) void whoOf(scene).then(names => (who.value = names))
      return scene
    },
    facts: scene => [
      ['班组', who.value.deptName],
      ['负责人', who.value.userName],
      ['地址', scene.address],
      ['工作内容', scene.jobRemarks],
      ['作业类型', typeName(scene.jobType)],
      ['开工状态', stateName(scene.status)],
      ['现场进度', scene.percent && `${scene.percent}%`],
      ['日期', scene.sceneDate],
      ['开工说明', scene.startRemarks],
      ['收工说明', scene.endRemarks],
    ],
    photoTitles: ['开工照片', '收工照片'],
  })
}
export const dayReportDetailsCtrl = ({ item }: { item: string }): FactsScreen =>
  readOnly<DayReport>({
    title: '上报详情',
    load: () => getReport(item),
    facts: report => [
      ['现场进度', progressOf(report)],
      ['上报内容', report.remarks],
      ['次日计划', report.nextDayPlan],
      ['需协调问题', report.coordinateProblem],
      ['开始时间', report.startDTimeStr],
      ['上报时间', report.endDTimeStr],
    ],
    photoTitles: ['进场照片', '离场照片'],
    back: ({ scanId = '', dutyId = '' } = {}) => returnTo('olvuJobDayReportList1', { item: { id: scanId, dutyId } }),
  })
