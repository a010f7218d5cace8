import { runOf } from '../../../../demo/omcases/defectWorkflow'
import { find } from '../../../../demo/risk/riskWorkflow'
import { settled } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { recordShenHeDetailYJCtrl } from './recordShenHeDetailYJ'

const id = 'danger-l-qd-098'
const acceptance: Road<ReturnType<typeof recordShenHeDetailYJCtrl>> = {
  name: 'the technician accepts a repair',
  as: 'sunhao',
  om: true,
  from: 'index',
  state: 'recordShenHeDetailYJ',
  open: () => recordShenHeDetailYJCtrl({ item: id }),
  async fill({ loading, texts, groups }) {
    if (!loading.ready) await loading.again()
    await settled()
    texts.opinion ||= '合格'
    if (groups.groups.length) groups.choose(groups.groups[0], '1')
  },
  save: ({ hideBottom }) => hideBottom(),
  record: 'GET /recordYJ/updateDangerRecord',
  overtakes(world) {
    const run = runOf(world, find(world, id)!)
    run.flows.push({
      current: '王芳',
      currentNode: '设备主人处理',
      nextNode: '技术员验收',
      endTime: '2026-12-21 09:10:00',
    })
    run.step = 'ybh'
  },
}

walkRoads([acceptance])
