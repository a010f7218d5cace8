/*
 * Drives the address book on a simulated client: a department is chosen, then its first person is
 * contacted once with a valid mobile number and once with a broken one.
 */
import { expect, test, vi } from 'vitest'
import { phone } from '@/plugins/phone'
import { opened, question, settled, sheet, signIn, tapSheet } from '../../../test/client'
import { addressBookCtrl } from './addressBook'

test('a person is called or written to, unless the number is wrong', async () => {
  signIn('liwei')
  const sms = vi.spyOn(phone, 'sms').mockImplementation(() => {})
  const ctrl = await opened(addressBookCtrl)
  expect(ctrl.people.value.map(person => person.empName)).toEqual(['李伟', '王芳'])
  ctrl.chooseOffice(2)
  await settled()
  const [pilot] = ctrl.people.value
  void ctrl.contact(pilot)
  expect(sheet()).toEqual(['电话', '短信'])
  await tapSheet('短信')
  expect(sms).toHaveBeenCalledWith('13805311004')
  // `contact` tests the number before it offers a choice, so this one leads straight to the alert.
  void ctrl.contact({ ...pilot, mobileNumber: '0531-8888' })
  expect(question()).toMatchObject({ title: '温馨提示', text: '此用户号码有误，请联系管理员' })
})
