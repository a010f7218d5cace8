import { busy } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { asTower, storedTowersNear } from '@/domain/local/towers'
import { getTowerOwnerId } from '@/domain/towers/owners'
import { placeNow } from '@/domain/towers/nearChoice'
import type { Field } from '@/kit/form'
import { orNothing, orOnPhone } from '@/kit/load'
import { pickAmong, pickMany } from '@/kit/pick/pickRows'
import type { Inspection } from './inspection'

interface NearTower {
  id: string
  towerName: string
}
async function getTower() {
  const at = await placeNow()
  // the device's own coordinates, whatever the names say
  const params = { longitudeBaidu: at.lontitude, latitudeBaidu: at.latitude }
  return orOnPhone<NearTower[] | undefined>(
    async () => {
      const answer = await http<NearTower[]>({ method: 'get', url: '/pat/chooseSignTower', params })
      return ok(answer, '0') ? asList(answer.t) : undefined
    },
    async () => (await storedTowersNear(at)).map(asTower),
  )
}
const nameOf = (tower: NearTower) => tower.towerName

async function chooseTower(towers: NearTower[]) {
  const tower = await pickAmong('选择杆塔', towers, nameOf)
  return tower && { objIds: tower.id, objNames: tower.towerName }
}
const separator = '——'
function chosenTowers({ objIds, objNames }: Inspection) {
  const names = objNames.split(separator)
  const ids = objIds.split(',').filter(Boolean)
  return ids.map((id, at): NearTower => ({ id, towerName: names[at] }))
}
async function changeTower(form: Inspection, nearby: NearTower[]) {
  const chosen = chosenTowers(form)
  // the user may have walked on from a tower that he has ticked before: it stays among the choices
  const leftBehind = chosen.filter(({ id }) => !nearby.some(tower => tower.id === id))
  const rows = [...leftBehind, ...nearby]
  const isChosen = ({ id }: NearTower) => chosen.some(tower => tower.id === id)
  const ticked = await pickMany({
    title: '选择杆塔',
    rows,
    label: nameOf,
    chosen: rows.filter(isChosen),
    // the user may also untick all
    mayBeNone: true,
  })
  if (!ticked) return
  const inOrder = rows.filter(tower => ticked.some(({ id }) => id === tower.id))
  return { objIds: inOrder.map(({ id }) => `${id},`).join(''), objNames: inOrder.map(nameOf).join(separator) }
}
/** Only a single tower is shown with its owner; several have a comma after each id. */
const hasOwner = ({ objIds }: Inspection) => !!objIds && !objIds.includes(',')
async function findOwner(form: Inspection) {
  const { objIds } = form
  if (!hasOwner(form)) return
  const owners = await orNothing(getTowerOwnerId(objIds))
  // another tower may have been chosen meanwhile
  if (form.objIds === objIds) form.owner = owners?.[0]?.ownerEmp?.empName ?? ''
}

/** The fields for the place of an inspection: one tower and its owner, or several towers. */
export function towerFields(how: Partial<Field<Inspection>>, coversSeveral: () => boolean): Field<Inspection>[] {
  let nearby: NearTower[] = []
  return [
    {
      key: 'objIds',
      labelKey: 'objNames',
      label: '杆塔',
      ...how,
      async choose(form) {
        // finding the position alone may take 20 seconds
        nearby = (await busy('加载中...', getTower)) ?? nearby
        return coversSeveral() ? changeTower(form, nearby) : chooseTower(nearby)
      },
      empties: ['owner'],
      changed: findOwner,
    },
    { key: 'owner', label: '设备主人', readonly: true, placeholder: '—', when: hasOwner },
  ]
}
