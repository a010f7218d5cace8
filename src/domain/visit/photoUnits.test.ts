import { beforeEach, expect, test } from 'vitest'
import { reactive } from 'vue'
import { Reply } from '../../../demo/answers'
import {
  answer,
  asked,
  askedAll,
  client,
  openScreen,
  settled,
  sheet,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../test/client'
import { outbox, sendWaiting } from '@/core/outbox'
import { haveBaseData } from '@/domain/baseData/baseData'
import { sendAgain } from '@/kit/photos/sendAgain'
import { photoUnits } from './photoUnits'
import type { CheckInTarget } from './target'

beforeEach(() => void signIn('liwei'))

test('a photo whose sheet was open when the check-in happened by itself is deleted from the record too', async () => {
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
  await ctrl.takeUnitPhoto(ctrl.units[0])
  const deleting = ctrl.openPhotoMenu('2', ctrl.units[0].photoList[0])
  item.opId = 'visit'
  await ctrl.uploadPicForBeforeQianDao()
  expect(askedAll('POST /image/uploadImageForNewURL')).toHaveLength(1)
  await tapSheet('删除图片')
  await deleting
  expect(asked('GET /xunshi/deletePic')).toMatchObject({ opid: 'visit' })
  expect(ctrl.units[0].photoList).toEqual([])
})

test('a photo that has not gone up is marked on the phone, and goes up with its mark', async () => {
  const { ctrl } = openScreen(() =>
    photoUnits(
      { id: 'tower', towerName: '001', opId: 'visit' },
      () => '',
      { quality: { rate: 100 }, marks: true },
      async () => true,
    ),
  )
  await ctrl.load([{ label: '塔号牌', value: '2', required: '1', beforeQiandao: '0' }])
  await haveBaseData()
  client.network = 'none'
  await settled(ctrl.takeUnitPhoto(ctrl.units[0]))
  await tapQuestion('确定')
  const marking = ctrl.openPhotoMenu('2', ctrl.units[0].photoList[0])
  await tapSheet('异常')
  await tapSheet(sheet()![0])
  await marking
  expect({ toast: toasts().at(-1), risks: ctrl.abnormal().length }).toEqual({ toast: '标记成功！', risks: 1 })

  // where the server may have the photo already, nothing is asked first
  client.network = 'wifi'
  answer('POST /image/uploadImageForNewURL', silence)
  await sendWaiting('visit')
  const tooEarly = ctrl.openPhotoMenu('2', ctrl.units[0].photoList[0])
  await tapSheet('异常')
  await tooEarly
  expect({ toast: toasts().at(-1), sheet: sheet() }).toEqual({ toast: '图片上传后才能标记', sheet: undefined })
  expect(asked('POST /image/uploadImageForNewURL')).toMatchObject({ isdanger: '1', filedesc: '异常' })
})

test('a refused photo that is deleted from the waiting files no longer counts for its unit', async () => {
  answer('POST /image/uploadImageForNewURL', () => new Reply(400))
  const { ctrl } = openScreen(() =>
    photoUnits(
      { id: 'tower', towerName: '001', opId: 'visit' },
      () => '',
      { quality: { rate: 100 } },
      async () => true,
    ),
  )
  await ctrl.load([{ label: '塔号牌', value: '2', required: '1', beforeQiandao: '0' }])
  await settled(ctrl.takeUnitPhoto(ctrl.units[0]))
  await tapQuestion('确定')
  expect(ctrl.lacking()).toBeUndefined()
  await settled(sendAgain(() => outbox.entries))
  await tapQuestion('删除')
  expect(ctrl.lacking()?.label).toBe('塔号牌')
})
