import { computed, reactive } from 'vue'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { uriText } from '@/core/decodedTwice'
import { alert } from '@/core/feedback'
import { loadOnce } from '@/kit/load'
import type { SceneRef } from '../projectRoles'
import { type Edition, ofCompany, ofScene, ofType } from './editions'
import { type HeaderOptions, headerStep } from './headerStep'
import { nodeStep } from './nodeStep'
import { getUnfinished, nodesOf } from './requests'

const notSaved = '保存失败，请联系管理员！'
const jobContent = { label: '作业内容', missing: '请填写作业内容！' }

interface NewRecord extends Omit<HeaderOptions, 'edition' | 'fillNodes'> {
  title: string
  /** What is said when the server has not taken a node. */
  refused?: string
  /** What the button "管控措施" shows; empty where no measures are laid down. Without `measures` there is no button. */
  measures?: string
}
/** A new record: its header, and then the checklist node by node. */
function newRecord(edition: Edition, { title, refused = notSaved, measures, ...headerOptions }: NewRecord) {
  const nodes = nodeStep(edition, refused)
  const header = headerStep({ ...headerOptions, edition, fillNodes: nodes.begin })
  const readMeasures = () => alert('管控措施', measures || '暂无管控措施', '已阅读', { grave: true })
  return reactive({
    title: computed(() => nodes.node?.name ?? title),
    state: undefined,
    header,
    nodes,
    toList: edition.toList,
    readMeasures: measures === undefined ? undefined : readMeasures,
  })
}
/** A record that was left half done: it goes on with the node that the server waits for. */
function unfinishedRecord(id: string, edition: Edition) {
  const nodes = nodeStep(edition, notSaved)
  const state = loadOnce(async () => {
    const record = await getUnfinished(edition.family, id)
    return !!record && nodes.begin(id, nodesOf(record), record.lastNode ?? '')
  })
  const title = computed(() => nodes.node?.name ?? '继续监督')
  return reactive({ title, state, header: undefined, nodes, toList: edition.toList, readMeasures: undefined })
}
export type ChecklistScreen = ReturnType<typeof newRecord> | ReturnType<typeof unfinishedRecord>

export function aqgkReportCtrl(): ChecklistScreen {
  const { deptId, companyId, deptIds = [], deptNames = [] } = context.user
  return newRecord(ofCompany(), {
    title: '新增监督',
    name: 'safetyCompany',
    atTower: true,
    content: jobContent,
    // joined by commas, whether the user has one department or several
    alsoSent: () => ({ deptId, companyId, deptIds: [deptIds].join(), deptNames: uriText([deptNames].join()) }),
    refused: '上报失败请联系管理员！',
  })
}
export const aqgkRecordModifyCtrl = ({ item }: { item: string }): ChecklistScreen => unfinishedRecord(item, ofCompany())

export const xunshiSbNewCtrl = ({ type = '1' }: { type?: string }): ChecklistScreen =>
  newRecord(ofType(type), {
    title: type === '1' ? '巡视作业添加' : '检修作业添加',
    name: `safetyType_${type}`,
    type,
    atTower: true,
    content: jobContent,
  })

export function addJobRecordCtrl({ item: scene }: { item: SceneRef }): ChecklistScreen {
  const { id: scanId, dutyId, jobType, controlMeasures = '' } = scene
  return newRecord(ofScene(scene), {
    title: '新增监督',
    name: `safetyRecord_${scanId}`,
    type: jobType,
    content: {
      label: '监督内容',
      initial: () => `${getNowDate()} ${context.user.empName}`,
      missing: '请填写监督内容！',
    },
    url: '/olvuJobRec/saveRecord3',
    alsoSent: () => ({ dutyId, scanId }),
    measures: controlMeasures,
  })
}
/** Goes on with a record of a scene; without a scene, with one of a job type. */
export const aqgkModifyCtrl = ({
  item,
  scene,
  type = '1',
}: {
  item: string
  scene?: SceneRef
  type?: string
}): ChecklistScreen => unfinishedRecord(item, scene ? ofScene(scene) : ofType(type))
