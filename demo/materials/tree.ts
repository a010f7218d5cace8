import { type Answers, yes } from '../answers'
import { amountOf, inStore, materials, types } from './stock'

export const answers: Answers = {
  /** All materials by their type; with an area only those that lie in it. */
  'GET /Material/findMaterialByType'({ warehouseAreaName: area }, world) {
    const groups = types.map(type => ({
      ...type,
      materialList: materials
        .filter(material => material.materialType === type.id)
        .map(material => ({ ...material, kcNum: amountOf(inStore(world, material.id, area)) }))
        .filter(one => !area || one.kcNum),
    }))
    return yes(area ? { mlyLists: groups.filter(group => group.materialList.length) } : groups)
  },
}
