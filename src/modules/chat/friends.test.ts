import { expect, test, vi } from 'vitest'
import { feedback, isCovered } from '@/core/feedback'
import {
  answer,
  asked,
  askedAll,
  holdAnswers,
  loseAnswers,
  opened,
  question,
  settled,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../test/client'
import { groupOf, imObj, personOf, showContactsOf } from './contacts'
import { agree, applyFunc, applyGroupFunc } from './friends'
import { entriesOf, msgBoxCtrl } from './msgBox'

test('asks a person once to become a friend, and says how that stands', async () => {
  signIn('zhouqiang')
  const apply = async (person: string) => {
    void applyFunc(person)
    question()!.input = '检修班周强'
    await tapQuestion('确定')
    return toasts().at(-1)
  }
  expect(await apply('u-liwei,李伟')).toBe('申请成功，请耐心等待【李伟】确认')
  expect(asked('POST /im/apply')).toEqual({ fromUserId: 'u-zhouqiang', toUserId: 'u-liwei', remarks: '检修班周强' })
  expect(await apply('u-liwei,李伟')).toBe('您已申请过用户【李伟】为好友，请耐心等待对方审核')
  void applyFunc('u-sunhao,孙浩')
  await tapQuestion('取消')
  expect(askedAll('POST /im/apply')).toHaveLength(2)
})

test('a group whose answer got lost is not made twice unasked', async () => {
  showContactsOf(signIn('liwei').id)
  const save = 'POST /im/snsGroupSave'
  async function make() {
    const made = applyGroupFunc().catch(() => {})
    question()!.input = '特巡一组'
    await tapQuestion('确定')
    return made
  }
  loseAnswers(save)
  await make()
  await settled(make())
  expect(await tapQuestion('取消')).toContain('已有群聊“特巡一组”')
  expect(askedAll(save)).toHaveLength(1)
})

test('nobody begins a second group while the first is being made', async () => {
  showContactsOf(signIn('liwei').id)
  const letGo = holdAnswers('POST /im/snsGroupSave')
  const made = applyGroupFunc()
  question()!.input = '特巡一组'
  await tapQuestion('确定')
  expect(isCovered()).toBe(true)
  letGo()
  await made
  expect(isCovered()).toBe(false)
})

test('a group that is made after its user has stopped waiting is among his contacts', async () => {
  showContactsOf(signIn('liwei').id)
  const letGo = holdAnswers('POST /im/snsGroupSave')
  vi.useFakeTimers()
  const made = applyGroupFunc().catch(() => {})
  question()!.input = '特巡一组'
  const tapped = tapQuestion('确定')
  await vi.advanceTimersByTimeAsync(31_000)
  await tapped
  feedback.overlays[0].turnAway!()
  await made
  vi.useRealTimers()
  letGo()
  await settled()
  expect(imObj.initData.group.map(({ groupname }) => groupname)).toContain('特巡一组')
})

test('the message box tells requests and decisions apart', () => {
  const fromUser = { id: 'u2', name: '陈飞' }
  const toUser = { name: '王芳' }
  const entries = entriesOf({
    groupApplyList1: [
      { toUser, groupName: '特巡', status: '2' },
      { toUser, status: '1' },
    ],
    applyList1: [
      { toUser, status: 1 },
      // his account has been deleted since
      { toUser: null, status: 2 },
    ],
    groupApplyList: [{ id: 'b', fromUser, groupId: 'g1', groupName: '特巡', applyTime: '2026-12-26 08:00:00' }],
    applyList: [{ id: 'a', fromUser, remark: '你好' }],
  })
  expect(entries).toEqual([
    { text: '陈飞申请添加你为好友,附言:你好', time: '', request: { type: 1, id: 'a', fromId: 'u2' } },
    { text: '陈飞邀请你加入群组【特巡】', time: '2026-12-26 08:00:00', request: { type: 2, id: 'b', fromId: 'g1' } },
    { text: '王芳同意了你的好友申请' },
    { text: '已注销的用户拒绝了你的好友申请' },
    { text: '王芳拒绝了你的入群【特巡】邀请' },
    { text: '王芳同意了你的入群邀请' },
  ])
})

test('a request is decided once; a closed dialog decides nothing', async () => {
  signIn('liwei')
  const { entries, shenqingchuli } = await opened(msgBoxCtrl)
  void shenqingchuli(entries.value[0])
  await settled(feedback.popups[0].done())
  expect(askedAll('GET /im/agree')).toHaveLength(0)
  expect(entries.value).toHaveLength(1)
  void shenqingchuli(entries.value[0])
  await settled(feedback.popups[0].done({ status: 1, remark: '飞手' }))
  expect(asked('GET /im/agree')).toEqual({ fromId: 'u-chenfei', type: '1', id: 'a-1', status: '1', remarkName: '飞手' })
  expect(entries.value).toEqual([])
  expect(toasts()).toEqual(['处理成功!'])
  expect(personOf('u-chenfei')?.username).toBe('陈飞')
  expect(groupOf('u-chenfei')).toBeUndefined()
})

test('a decision that the server refuses stays in the box', async () => {
  signIn('liwei')
  answer('GET /im/agree', () => ({ flag: '操作失败' }))
  const { entries, shenqingchuli } = await opened(msgBoxCtrl)
  void shenqingchuli(entries.value[0])
  await settled(feedback.popups[0].done({ status: 1, remark: '' }))
  expect(entries.value).toHaveLength(1)
  expect(toasts()).toEqual(['处理失败，请稍后再试!\n操作失败'])
})

test('a request that is agreed to again after a lost answer keeps the name that the user has given', async () => {
  signIn('liwei')
  answer('GET /im/agree', () => silence())
  const { entries, shenqingchuli } = await opened(msgBoxCtrl)
  shenqingchuli(entries.value[0]).catch(() => {})
  await settled(feedback.popups[0].done({ status: 1, remark: '飞手' }))
  void shenqingchuli(entries.value[0])
  expect(feedback.popups[0].props).toMatchObject({ name: '飞手' })
})

test('to agree to what was refused on another phone is no success', async () => {
  showContactsOf(signIn('liwei').id)
  const { entries, shenqingchuli } = await opened(msgBoxCtrl)
  const [asks] = entries.value
  await agree(2, 1, asks.request!.id, '', asks.request!.fromId)
  void shenqingchuli(asks)
  await settled(feedback.popups[0].done({ status: 1, remark: '' }))
  expect(toasts().at(-1)).toBe('该申请已处理过!')
  expect(personOf('u-chenfei')).toBeUndefined()
  expect(entries.value).toEqual([])
})
