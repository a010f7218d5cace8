import { beforeEach, expect, test } from 'vitest'
import { feedback } from '@/core/feedback'
import { saveSetting } from '@/core/locals'
import { forgetSession } from '@/core/session'
import { answer, client, settled, signIn, toasts } from '../../../test/client'
import { askCompanions, chooseCompanions } from './companions'

beforeEach(() => void signIn('liwei'))

test('who came along with one user is ticked for him the next time, and not for a colleague on the same phone', async () => {
  const team = [{ id: 'u1', empName: '甲' }]
  async function tickedFor(user: string) {
    signIn(user)
    saveSetting('setting_peitongren', '1')
    saveSetting('users_banzu', team)
    const choosing = chooseCompanions()
    await settled()
    const { props, done } = feedback.popups.at(-1)!
    done(props.rows)
    await choosing
    return props.chosen
  }
  expect(await tickedFor('liwei')).toEqual([])
  expect(await tickedFor('liwei')).toEqual(team)
  expect(await tickedFor('wangfang')).toEqual([])
})

test('the button that ends the visit names who is said to have come along', async () => {
  saveSetting('setting_peitongren', '1')
  await settled(chooseCompanions())
  const { confirmText } = feedback.popups.at(-1)!.props
  const text = (...names: string[]) => confirmText(names.map(empName => ({ id: empName, empName })))
  expect([text(), text('王芳'), text('王芳', '周强', '赵磊')]).toEqual([
    '无人陪同，签退',
    '王芳陪同，签退',
    '王芳、周强等3人陪同，签退',
  ])
})

test('where the server refuses to list the team, the one known so far is offered, so that the visit can end', async () => {
  client.world.settings.qiantui_show_ptr = { value: '1' }
  const team = [{ id: 'u1', empName: '甲' }]
  saveSetting('users_banzu', team)
  answer('GET /task/getUserListByDeptId', () => ({ status: '1', flag: '查询失败' }))
  const asking = askCompanions()
  await settled()
  const { props, done } = feedback.popups.at(-1)!
  expect([toasts(), props.rows]).toEqual([['查询失败'], team])
  done(props.rows)
  expect(await asking).toEqual({ companionIds: 'u1,', companionNames: '甲' })
})

test('without signal nobody is offered the team of the one who had the phone before him', async () => {
  saveSetting('users_banzu', [{ id: 'u1', empName: '甲' }])
  await forgetSession()
  signIn('zhaolei')
  saveSetting('setting_peitongren', '1')
  await settled(chooseCompanions())
  expect(feedback.popups.at(-1)!.props.rows).toEqual([])
})

test('who closes the list is told that his visit goes on, and to untick only where somebody is ticked', async () => {
  saveSetting('setting_peitongren', '1')
  saveSetting('users_banzu', [{ id: 'u1', empName: '甲' }])
  async function toldAfter(close: (popup: (typeof feedback.popups)[number]) => unknown) {
    const before = toasts().length
    const choosing = chooseCompanions()
    await settled()
    await close(feedback.popups.at(-1)!)
    await choosing
    return toasts().slice(before)
  }
  expect(await toldAfter(({ done }) => done())).toEqual(['尚未签退'])
  await toldAfter(({ props, done }) => done(props.rows))
  expect(await toldAfter(({ done }) => done())).toEqual(['尚未签退，没有陪同人员请先取消勾选'])
  const logout = async ({ done }: { done: () => void }) => (await forgetSession(), done())
  expect(await toldAfter(logout)).toEqual([])
})
