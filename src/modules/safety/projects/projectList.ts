import { uriText } from '@/core/decodedTwice'
import { alert, choose } from '@/core/feedback'
import { goHome, goto } from '@/core/screens'
import { namesOf } from '@/kit/form'
import { type Action, counted, listScreen, type ListScreen, type ListTable, serverPage } from '@/kit/list'
import { hasRole, projectScope, type SceneRef } from '../projectRoles'
import { deleteOne, ownCompany, type Project } from './requests'

const url = '/olvuJobRec/findProjectsPage'
const loadProjects: ListTable<Project>['pages'] = async ({ pageNo, text }) => {
  const name = text.trim()
  // in a search, the server knows the user's own projects by another member
  const scope = projectScope(name ? 'sceneUserId' : 'dayReportUserId')
  if (!scope) return []
  const params = name ? { ...scope, projectName: uriText(name) } : { ...scope, companyId: ownCompany() }
  // a search comes in one piece
  return serverPage(pageNo, { method: 'post', url, params, success: null, paging: name ? undefined : counted(6) })
}
/** Goes on with the project's own scene. Without its id the server would list the records of all scenes. */
function withScene({ id: dutyId, sceneId, jobType }: Project, go: (scene: SceneRef) => void) {
  if (sceneId) go({ id: sceneId, dutyId, jobType })
  else void alert('温馨提示', '服务器还没有为该工程建立现场，暂时不能监督和上报，请联系管理员')
}

const deletion = ({ id }: Project): Action => ({
  label: '删除工程',
  confirm: ['确认提示', '确定删除该工程吗?', { ok: '删除', grave: true }],
  run: () => deleteOne('deleteProject', { id }),
  after: 'reload',
})
async function chooseMore(project: Project, list: ListScreen<Project>) {
  const manages = hasRole('gcgl')
  const steps = [
    { text: '添加现场', run: () => goto('addScene', { item: project.id }) },
    manages && { text: '修改工程', run: () => goto('modifyProject', { item: project.id }) },
    !!project.deviceId && { text: '监控', run: () => void alert('温馨提示', '功能正在紧急开发中') },
    manages && { text: '删除工程', run: () => list.act(deletion(project), project) },
  ].filter(step => !!step)
  const at = await choose(project.projectName, steps)
  if (at !== undefined) await steps[at].run()
}

/** The projects that the user has to do with: the way to their scenes, supervision records and daily reports. */
export function olvuJobProjectListCtrl(): ListScreen<Project> {
  const stateName = namesOf('WORK_PROCESS')
  const list: ListScreen<Project> = listScreen({
    title: '工程列表',
    pages: loadProjects,
    search: { placeholder: '输入工程名称查找', onEnter: true, missing: '请先输入工程内容！' },
    pulled: () => (list.text = ''),
    row: project => ({
      title: project.projectName,
      right: stateName(project.status),
      lines: [
        [project.lineName, project.deptName].filter(Boolean).join('  '),
        project.constructionUnit,
        `进度 ${project.percent || 0}%`,
      ],
    }),
    open: ({ id }) => goto('olvuJobSenceList1', { item: id }),
    actions: project => [
      {
        label: '监督记录',
        look: 'minor',
        run: () =>
          withScene(project, scene =>
            goto('olvuJobRecordList1', { item: { ...scene, controlMeasures: project.controlMeasures ?? '' } }),
          ),
      },
      {
        label: '每日上报',
        look: 'minor',
        run: () => withScene(project, scene => goto('olvuJobDayReportList1', { item: scene })),
      },
      { label: '更多', run: () => chooseMore(project, list) },
    ],
    buttons: () => [hasRole('gcgl') && { label: '新增工程', look: 'main', run: () => goto('addProject') }],
    back: () => goHome(),
  })
  return list
}
