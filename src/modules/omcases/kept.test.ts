/*
 * Puts four forms of the case and defect screens through the shared `keptForm` check. Each call
 * names the user, the state and its parameters, opens the controller with those same parameters,
 * fills it as a user would and says how to read the entries back. `entered` reads what `fill` has
 * set, so a field added to one belongs in the other too.
 */
import { feedback } from '@/core/feedback'
import { enterInto } from '@/kit/form/entries'
import { localFile, settled } from '../../../test/client'
import { keptForm } from '../../../test/forms'
import { dangerRecordDetailsCtrl } from './cases/dangerRecordDetails'
import { dispatchMissionCtrl, dispatchTaskCtrl } from './cases/dispatch'
import { recordShenHeDetailYJCtrl } from './defects/recordShenHeDetailYJ'

const tower = { id: 'l-qd-002', towerName: '220kV泉东线002号杆塔', towerNo: '002' }
const ofCase = { id: 'case-4', deptId: 'o-1', recordTower: 'l-qd-004' }

keptForm('the tower and the cases that a colleague is sent to', {
  as: 'liwei',
  state: 'dispatchMission',
  params: { item: { id: 'u-zhaolei' } },
  open: () => dispatchMissionCtrl({ item: { id: 'u-zhaolei' } }),
  async fill({ chooseTower, contactId }) {
    // The choice is started without `await`, because it ends with the popup that the next line
    // answers; waiting for it here would block the test.
    void chooseTower()
    await settled(feedback.popups.at(-1)!.done([tower]))
    contactId('case-5')
  },
  entered: ({ state }) => [state.tower?.id, state.dangerNum, state.chosen],
})
keptForm('who is sent to a case', {
  as: 'liwei',
  state: 'dispatchTask',
  params: { item: ofCase },
  open: () => dispatchTaskCtrl({ item: ofCase }),
  fill: ({ state }) => (state.emp = { id: 'u-liwei', empName: '李伟' }),
  entered: ({ state }) => state.emp,
})
keptForm('the answers, the opinion and the photos on a case', {
  as: 'wangfang',
  state: 'dangerRecordDetails',
  params: { id: 'case-1' },
  open: () => dangerRecordDetailsCtrl({ id: 'case-1' }),
  async fill({ audit: { panel } }) {
    await panel.photos.put(localFile('a.jpg'))
    panel.groups.choose(panel.groups.groups[0], '1')
    panel.opinion = '同意'
  },
  entered: ({ audit: { panel } }) => [
    panel.opinion,
    panel.photos.photos.length,
    panel.groups.groups.map(({ value }) => value),
  ],
})
keptForm('the answers, the materials and the corrections of a defect under review', {
  as: 'sunhao',
  state: 'recordShenHeDetailYJ',
  params: { item: 'danger-l-qd-002' },
  open: () => recordShenHeDetailYJCtrl({ item: 'danger-l-qd-002' }),
  fill({ groups, panel, texts, assess }) {
    texts.opinion = '更换'
    groups.choose(groups.groups[0], '1')
    panel.report = '2'
    panel.materials.materName = '绝缘子'
    // Code and label are entered together, while `entered` reads back the label alone.
    enterInto(assess.chosen, { sblx_value: 'sblx-2', sblx_value_str: '导线' })
  },
  entered: ({ groups, panel, texts, assess }) => [
    texts.opinion,
    groups.groups.map(({ value }) => value),
    JSON.stringify(panel),
    assess.chosen.sblx_value_str,
  ],
})
