import { type Answers, yes } from '../answers'
import { amountOf, inStore, materials, types } from './stock'

export const answers: Answers = {
  /** Asked for an area, it has only what lies there. */
  'GET /Material/findMaterialByType'({ warehouseAreaName: area }, world) {
    const groups = types.map(type => ({
      ...type,
      materialList: materials
        .filter(one => one.materialType === type.id)
        .map(one => ({ ...one, kcNum: amountOf(inStore(world, one.id, area)) }))
        .filter(one => !area || one.kcNum),
    }))
    return yes(area ? { mlyLists: groups.filter(group => group.materialList.length) } : groups)
  },
}
