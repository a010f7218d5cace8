import { recordIn, type Road, walkRoads } from '../../../../test/roads'
import { client, localFile } from '../../../../test/client'
import { addDayReportCtrl } from './dayReportForm'
import { addProjectCtrl } from './projectForm'
import { modifySceneCtrl } from './sceneForm'

const entered = {
  lineId: 'l-qd',
  lineName: '220kV泉东线',
  projectName: '更换导线',
  deptId: 'o-1',
  sceneUserId: 'u-wangfang',
  dayReportUserId: 'u-liwei',
  constructionUnit: '泉城送变电公司',
  constructionSupervisor: '郑涛',
  content: '更换导线',
  riskLevel: '3',
  jobType: '3',
  status: '1',
}
const project: Road<ReturnType<typeof addProjectCtrl>> = {
  name: 'a project is entered',
  as: 'sunhao',
  from: 'olvuJobProjectList',
  state: 'addProject',
  open: addProjectCtrl,
  fill: ({ form }) => void Object.assign(form, entered),
  save: ({ save }) => save(),
  record: 'POST /olvuJobRec/saveJobProject',
}
const scene: Road<ReturnType<typeof modifySceneCtrl>> = {
  name: 'the work on a site is ended',
  as: 'zhouqiang',
  from: 'olvuJobSenceList1',
  state: 'modifyScene',
  open: () => modifySceneCtrl({ item: 'sc-1' }),
  async fill({ state, draft, parts }) {
    if (!state.ready) await state.again()
    Object.assign(draft.form, { endRemarks: '已清理' })
    const photos = parts[2].photos!
    client.script['Camera takePicture'] = () => localFile('end.jpg')
    if (!photos.photos.length) await photos.add()
  },
  save: ({ save }) => save(),
  record: 'POST /olvuJobRec/saveScene',
  meanwhile: world => Object.assign(recordIn(world, 'sc-1'), { percent: '60', jobRemarks: '更换绝缘子串' }),
}
const report: Road<ReturnType<typeof addDayReportCtrl>>[] = [
  {
    name: 'the day of a project is reported',
    as: 'zhouqiang',
    from: 'olvuJobDayReportList1',
    open: () => addDayReportCtrl({ item: { id: 'sc-1', dutyId: 'pj-1' } }),
    async fill({ state, draft, parts }) {
      if (!state.ready) await state.again()
      Object.assign(draft.form, { percent: '50', remarks: '完成放线' })
      const photos = parts[0].photos!
      client.script['Camera takePicture'] = () => localFile('shot.jpg')
      if (!photos.photos.length) await photos.add()
    },
    save: ({ save }) => save(),
    isDone: ({ draft }) => !draft.form.percent,
    record: 'POST /olvuJobRec/saveDayReport',
  },
]

walkRoads([project, scene, ...report])
