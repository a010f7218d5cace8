/*
 * Hands two area forms to keptForm, with the controller to open, a fill that works through the
 * form's own fields, and the values that entered reads back.
 */
import { enter } from '@/kit/form/fields'
import { feedback } from '@/core/feedback'
import { tapChoice } from '../../../test/choices'
import { settled } from '../../../test/client'
import { keptForm, tapField } from '../../../test/forms'
import { basCTowerAreaForm2Ctrl, basCTowerAreaFormCtrl } from './areas/areaForm'

keptForm('the ticked towers of an area', {
  as: 'liwei',
  state: 'basCTowerAreaForm',
  open: basCTowerAreaFormCtrl,
  async fill({ fields, form: area }) {
    Object.assign(area, { lineId: 'l-ds', lineName: '110kV东山线' })
    await tapField(fields, area, 'towerIds')
    // The tap has just opened this popup, so it is the last in the list. Its done gets rows 1 and
    // 2: slice(1, 3) skips row 0 and stops before row 3.
    const { props, done } = feedback.popups.at(-1)!
    await settled(done(props.rows.slice(1, 3)))
  },
  entered: ({ form: { lineId, towerIds, towerCount } }) => [lineId, towerIds, towerCount],
})
keptForm('a circle around the place where the user stood', {
  as: 'liwei',
  state: 'basCTowerAreaForm2',
  open: basCTowerAreaForm2Ctrl,
  async fill({ fields, form: area }) {
    area.showType = '3'
    await tapField(fields, area, 'positionType')
    await tapChoice('当前位置')
    await settled()
    enter(
      fields.find(({ key }) => key === 'radius')!,
      area,
      '50',
    )
  },
  // While no centre is set, this gives undefined and does not throw.
  entered: ({ form: { centre, radius } }) => [centre?.latitude, radius],
})
