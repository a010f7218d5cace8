import { expect, test } from 'vitest'
import { Reply } from '../../../../demo/answers'
import { answer, client, signIn, tapSheet, toasts } from '../../../../test/client'
import { context } from '@/core/context'
import { ddShare_xunshi } from './sharePatrol'

const native = () => client.native.map(([, , args]) => args)

test('a patrol is shared as a card, its values encoded', async () => {
  signIn()
  context.serverStaticUrl = 'http://img'
  answer('GET /xunshi/getShareInfoFromServer', () => ({
    lineName: '泉泰I&II线',
    towerNo: '7',
    deptName: '一班',
    userName: '李伟',
    scsj: '2024-05-06 07:08:09',
    url: '/share?id=1',
  }))
  const sharing = ddShare_xunshi('op-1')
  await tapSheet('钉钉')
  await sharing
  const [command, kind, link, title, text, picture] = native()[0] as string[]
  expect([command, kind, title, text, picture]).toEqual([
    '20',
    '0',
    '巡视-泉泰I&II线#7',
    '一班:李伟\n时间:2024-05-06 07:08',
    '',
  ])
  const query = new URL(link).searchParams
  expect([query.get('id'), query.get('lineName'), query.get('xunshiImg')]).toEqual(['1', '泉泰I&II线', ''])
})

test.each([
  [undefined, '请先签到再分享本次巡视哦...'],
  ['op-1', '分享失败，请联系管理员'],
])('a patrol that cannot be shared (%s) says why', async (opid, text) => {
  signIn()
  answer('GET /xunshi/getShareInfoFromServer', () => new Reply(200))
  const sharing = ddShare_xunshi(opid)
  await tapSheet('钉钉')
  await sharing
  expect([toasts(), native()]).toEqual([[text], []])
})
