import { metresBetween } from '@/core/distance'
import { alert, confirm, loading } from '@/core/feedback'
import { checkPosition, getPosition, noPositionText, type Position } from '@/core/position'
import { keepEntered, repeatable } from '@/kit/saving'
import { changeUnasked } from '@/kit/form'
import { onPhone, photoList } from '@/kit/photos'
import { shallowReactive } from 'vue'

const title = '杆塔校验'

/** The question that leads to a check. */
export const confirmTowerCheck = () => confirm(title, '是否确定进入杆塔校验页面?', { ok: '是', cancel: '否' })

/** Metres to a plan's tower, rounded to a tenth but written with two decimals; empty where the plan has no place. */
export function getDistance(at: Position, tower: { latitude_gps?: string; longitude_gps?: string }) {
  if (!tower.latitude_gps || !tower.longitude_gps) return ''
  const metres = metresBetween(at.latitude, at.lontitude, tower.latitude_gps, tower.longitude_gps)
  return (Math.round(metres * 10) / 10).toFixed(2)
}

export interface Measured {
  at: Position
  /** Empty where none is known. */
  distance: string
  photo?: string
}
/** What differs between the checks of a tower's position. */
interface TowerCheckRules {
  towerName?: string
  photoNeeded: boolean
  /** Metres from the position that the tower is thought to have. If this is left out, no distance is shown. */
  distance?: (at: Position) => string | Promise<string>
  /** Returns true when the check is saved. From then on the photo is no longer the form's. */
  save: (measured: Measured) => Promise<boolean>
  /** The server would store the same check twice: where an answer got lost, the user is asked. */
  storesTwice?: true
  /** Tells the user, and leaves the screen. */
  done: (measured: Measured) => void
}

/** Records where a tower really stands: the phone's position, and one photo of it. `TowerCheckPage.vue` draws it. */
export function towerCheck(rules: TowerCheckRules) {
  const state = shallowReactive({ at: undefined as Position | undefined, distance: '' })
  const photos = photoList({ to: onPhone(), gallery: false, single: true })
  const kept = keepEntered({ state }, { photos })
  const save = kept.saving({
    wait: '',
    single: true,
    send: rules.save,
    lookUp: rules.storesTwice ? undefined : repeatable,
    settled(_saved, measured) {
      photos.clear()
      rules.done(measured)
    },
  })

  const getDingWei = () =>
    loading(async () => {
      const at = await getPosition({ exact: true })
      if (!checkPosition(at.lontitude)) return void alert(title, noPositionText)
      // the distance of an earlier fix must not go with this one. Who only looks where he is leaves without a question
      changeUnasked(() => Object.assign(state, { at, distance: '' }))
      const distance = (await rules.distance?.(at)) ?? ''
      if (state.at === at) changeUnasked(() => (state.distance = distance))
    })

  const submitTower = save.by(async () => {
    const { at, distance } = state
    const photo = photos.photos[0]?.file
    if (!at) return void alert(title, '请先获取位置！')
    if (!photo && rules.photoNeeded) return void alert(title, '请拍摄杆塔照片！')
    await save({ at, distance, photo })
  })

  return { rules, state, photos, getDingWei, submitTower }
}
export type TowerCheck = ReturnType<typeof towerCheck>
