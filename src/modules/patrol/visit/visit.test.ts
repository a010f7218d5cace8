import { expect, test } from 'vitest'
import { goto, stack } from '@/core/screens'
import type { CheckInTarget } from '@/domain/visit/target'
import { rules } from '../../../../demo/patrol/patrol'
import { client, localFile, openScreen, settled, shownScreen, signIn } from '../../../../test/client'
import { qianDaoCtrl } from './qianDao'
import { qiandao_yiganliutaCtrl } from './qiandao_yiganliuta'

test('the page with the dangers and the crossings goes on with the visit, and back', async () => {
  signIn('liwei')
  rules.seconds = 0
  const { id, towerName, wdgps, jdgps } = client.world.tower('l-qd-002')!
  client.fix = { latitude: Number(wdgps), longitude: Number(jdgps), altitude: 80 }
  client.script['Camera takePicture'] = () => localFile('in.jpg')
  client.script.takePhoto = () => localFile('unit.jpg')
  goto('riChangXunShi')
  goto('qianDao', { qianDaoTowerParams: { id, towerName, opstatus: '-1' } })
  const first = openScreen(() => qianDaoCtrl(shownScreen()!.params as { qianDaoTowerParams: CheckInTarget }))
  await settled()
  await first.ctrl.qiandao()
  await first.ctrl.units.takePhotoForBefore(first.ctrl.units.units[1])
  first.ctrl.gotoCrossings()
  first.leave()
  expect(stack.slice(-2).map(({ name }) => name)).toEqual(['riChangXunShi', 'qiandao_yiganliuta'])

  const { ctrl } = openScreen(() =>
    qiandao_yiganliutaCtrl(shownScreen()!.params as { qianDaoTowerParams: CheckInTarget }),
  )
  await settled()
  expect(ctrl.units.units[1].photoList).toHaveLength(1)
  expect(ctrl.state.item.dangers).toMatchObject([{ recordRemarks: 'A相绝缘子破损1片' }])
  ctrl.gotoQianDao()
  expect(shownScreen()).toMatchObject({
    name: 'qianDao',
    params: { qianDaoTowerParams: { opId: ctrl.state.item.opId } },
  })
})
