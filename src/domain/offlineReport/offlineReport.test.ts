import { expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { locals } from '@/core/locals'
import { goto } from '@/core/screens'
import { storeTowers } from '@/domain/local/towers'
import { phone } from '@/plugins/phone'
import { enterInto } from '@/kit/form/entries'
import {
  client,
  localFile,
  opened,
  question,
  settled,
  sheet,
  signIn,
  tapQuestion,
  tapSheet,
} from '../../../test/client'
import { offlineReportCtrl } from './offlineReport'

test('who walks on between two reports is offered the towers where he is now', async () => {
  signIn('liwei')
  const tower = (towerName: string, wdgps: string) => ({
    id: towerName,
    towerName,
    lineId: 'l',
    jdgps: '117.05',
    wdgps,
  })
  await storeTowers('group', [tower('001', '36.66'), tower('050', '36.90')])
  const stand = (latitude: number) => (client.fix = { latitude, longitude: 117.05, altitude: 80 })
  // a screen without a network takes the phone's position as it is
  goto('defectsReport_offline')
  client.network = 'none'
  stand(36.66)
  const ctrl = await opened(() => offlineReportCtrl({ edition: 'plain' }))
  void ctrl.chooseTower()
  await tapSheet('001')
  ctrl.draft.entered.recordRemarks = '锈蚀'
  await ctrl.draft.photos.put(localFile('shot.jpg'))
  enterInto(ctrl.draft.form, { entity: { fxbx_value: 'x', fxbx_value_str: '伞裙破损3片以上' } })
  const reporting = ctrl.next()
  await settled()
  expect(question()?.emphasis).toBe('记录保存在手机上，有网络时请上传\n评估结果“伞裙破损3片以上”会保留，不同请重选')
  await tapQuestion('确认')
  await reporting

  stand(36.9)
  void ctrl.chooseTower()
  await tapSheet('050')
  expect(ctrl.draft.form.tower?.id).toBe('050')
  expect(sheet()).toBeUndefined()

  // nor do the towers of a search count for long
  stand(36.66)
  vi.setSystemTime(Date.now() + 300_000)
  await settled(ctrl.chooseTower())
  expect(sheet()).toEqual(['001'])
  await tapSheet('001')

  // in a gorge the phone finds no position
  phone.fix = () => Promise.reject(new Error('定位失败'))
  vi.setSystemTime(Date.now() + 300_000)
  await settled(ctrl.chooseTower())
  expect(sheet()).toEqual(['001'])
})

test.each([
  ['with signal', false, '记录保存在手机上，有网络时请上传'],
  ['in offline mode, whose home tells it', true, ''],
])('who reports %s learns where the report is', async (_where, isOffLine, emphasis) => {
  signIn('liwei')
  locals.setObject(`${context.user.id}_settings`, { isOffLine })
  await storeTowers('group', [{ id: '001', towerName: '001', lineId: 'l', jdgps: '117.05', wdgps: '36.66' }])
  goto('defectsReport_offline')
  client.fix = { latitude: 36.66, longitude: 117.05, altitude: 80 }
  const ctrl = await opened(() => offlineReportCtrl({ edition: 'plain' }))
  void ctrl.chooseTower()
  await tapSheet('001')
  ctrl.draft.entered.recordRemarks = '锈蚀'
  await ctrl.draft.photos.put(localFile('shot.jpg'))
  await settled(ctrl.next())
  expect(question()?.emphasis).toBe(emphasis)
})
