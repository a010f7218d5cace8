import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { asked, askedAll, client, localFile, openScreen, signIn, tapSheet } from '../../../test/client'
import { photoUnits } from './photoUnits'
import type { CheckInTarget } from './target'

test('a photo whose sheet was open when the check-in happened by itself is deleted from the record too', async () => {
  signIn('liwei')
  client.script.takePhoto = () => localFile('shot.jpg')
  const item = reactive<CheckInTarget>({ id: 'tower', towerName: '001' })
  const rules = { beforeCheckIn: true, quality: { rate: 100 } }
  const { ctrl } = openScreen(() =>
    photoUnits(
      item,
      () => '',
      rules,
      async () => true,
    ),
  )
  await ctrl.load([{ label: '通道', value: '2', required: '0', beforeQiandao: '1' }])
  await ctrl.takePhotoForBefore(ctrl.units[0])
  const deleting = ctrl.closeBox('2', ctrl.units[0].photoList[0])
  item.opId = 'visit'
  await ctrl.uploadPicForBeforeQianDao()
  expect(askedAll('POST /image/uploadImageForNewURL')).toHaveLength(1)
  await tapSheet('删除图片')
  await deleting
  expect(asked('GET /xunshi/deletePic')).toMatchObject({ opid: 'visit' })
  expect(ctrl.units[0].photoList).toEqual([])
})
