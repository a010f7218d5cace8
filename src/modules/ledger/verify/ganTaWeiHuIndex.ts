import { getPosition } from '@/core/position'
import { goto, onShown } from '@/core/screens'
import type { Tower } from '@/domain/towers/records'
import { loadOnce } from '@/kit/load'
import { createMap, point } from '@/kit/map/map'
import { pictures } from '@/kit/map/pictures'
import { userMark } from '@/kit/map/userMark'
import { jiaoyan, onWalkedOn, signTowers } from './signTowers'

/** The towers around the user, and the way to put one right or to add one. */
export function ganTaWeiHuIndexCtrl() {
  const map = createMap({
    zoom: 15,
    tapped(item) {
      const tower = item?.data as Tower | undefined
      map.info = tower && {
        at: point(tower.longitudeGps, tower.latitudeGps)!,
        title: tower.towerName,
        links: [{ text: '校验', go: () => jiaoyan(tower) }],
      }
    },
  })
  // made first, so that the user's mark lies below the towers: he often stands at one
  const me = userMark(map)
  const marks = map.layer('towers')
  async function loadData() {
    const fix = await getPosition()
    const at = point(fix.lontitude, fix.latitude)
    if (at) {
      me.show(at)
      // only at first: on his return the user finds the map where he has left it
      if (!loading.ready) map.moveTo(at)
    }
    const towers = await signTowers(fix.baidujd, fix.baiduwd)
    marks.put(
      towers.flatMap(tower => {
        const { id, towerName: name, towerNo } = tower
        const at = point(tower.longitudeGps, tower.latitudeGps)
        return at ? [{ id, at, picture: pictures.tower, name, label: towerNo && `#${towerNo}`, data: tower }] : []
      }),
    )
  }
  const loading = loadOnce(loadData)
  // a tower may have been put right, or added
  onShown(() => {
    map.info = undefined
    void loading.again()
  })
  onWalkedOn(() => loading.again())
  return {
    map,
    follow: me.follow,
    loading,
    savePosition: () => goto('ganTaXinZen'),
  }
}
