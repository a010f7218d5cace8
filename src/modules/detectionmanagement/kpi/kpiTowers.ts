import { busy } from '@/core/feedback'
import { getTowerOwnerId } from '@/core/helpers'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import type { Field } from '@/kit/form/fields'
import { pickAmong, pickMany } from '@/kit/pick/pickRows'
import type { Inspection } from './inspection'

interface NearTower {
  id: string
  towerName: string
}
async function getTower() {
  const at = await getPosition()
  // the device's own coordinates, whatever the names say
  const params = { longitudeBaidu: at.lontitude, latitudeBaidu: at.latitude }
  const answer = await http<NearTower[]>({ method: 'get', url: '/pat/chooseSignTower', params })
  return ok(answer, '0') ? asList(answer.t) : undefined
}
const nameOf = (tower: NearTower) => tower.towerName

async function chooseTower(towers: NearTower[]) {
  const tower = await pickAmong('选择杆塔', towers, nameOf)
  return tower && { objIds: tower.id, objNames: tower.towerName }
}
const between = '——'
function chosenTowers({ objIds, objNames }: Inspection) {
  const names = objNames.split(between)
  const ids = objIds.split(',').filter(Boolean)
  return ids.map((id, at): NearTower => ({ id, towerName: names[at] }))
}
/** Towers that were ticked earlier stay among the choices, however far the user has walked on. */
async function changeTower(form: Inspection, nearby: NearTower[]) {
  const chosen = chosenTowers(form)
  const rows = [...chosen.filter(({ id }) => !nearby.some(tower => tower.id === id)), ...nearby]
  const isChosen = ({ id }: NearTower) => chosen.some(tower => tower.id === id)
  const ticked = await pickMany({
    title: '选择杆塔',
    rows,
    label: nameOf,
    chosen: rows.filter(isChosen),
    least: false,
  })
  if (!ticked) return
  const checked = rows.filter(tower => ticked.some(({ id }) => id === tower.id))
  return { objIds: checked.map(({ id }) => `${id},`).join(''), objNames: checked.map(nameOf).join(between) }
}
/** A record of several towers names no owner. */
const hasOwner = ({ objIds }: Inspection) => !!objIds && !objIds.includes(',')
async function findOwner(form: Inspection) {
  const { objIds } = form
  if (!hasOwner(form)) return
  const owners = await getTowerOwnerId(objIds)
  if (form.objIds === objIds) form.owner = owners?.[0]?.ownerEmp?.empName ?? ''
}

/** Where the inspection is made: one tower with its owner, or `isSeveral`. */
export function towerFields(how: Partial<Field<Inspection>>, isSeveral: () => boolean): Field<Inspection>[] {
  let nearby: NearTower[] = []
  return [
    {
      key: 'objIds',
      labelKey: 'objNames',
      label: '杆塔',
      ...how,
      async choose(form) {
        // a fix alone may take 20 seconds
        nearby = (await busy('加载中...', 45_000, getTower)) ?? nearby
        return isSeveral() ? changeTower(form, nearby) : chooseTower(nearby)
      },
      empties: ['owner'],
      changed: findOwner,
    },
    { key: 'owner', label: '设备主人', readonly: true, placeholder: '—', when: hasOwner },
  ]
}
