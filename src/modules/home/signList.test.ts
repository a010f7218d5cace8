/*
 * Drives the signature list through its controller, with the list request answered by the tests
 * themselves. The first test cuts its rows by the page number and size that arrive, so that
 * paging, refreshing and coming back are checked against a list that can change; the second makes
 * one page fail.
 */
import { expect, test } from 'vitest'
import { answer, asked, failure, opened, openScreen, settled, signIn } from '../../../test/client'
import { signListCtrl } from './signList'

test('grows page by page until all pending items are there', async () => {
  signIn('wangfang')
  const rows = Array.from({ length: 12 }, (_, index) => ({ title: `申请${index}`, objId: `${index}` }))
  answer('POST /flowSign/signList', ({ pageNo, pageSize }) => {
    const from = (Number(pageNo) - 1) * Number(pageSize)
    return { status: 0, t: { list: rows.slice(from, from + Number(pageSize)), count: rows.length } }
  })
  const { ctrl, show } = openScreen(signListCtrl)
  await settled()
  expect(ctrl.list.rows).toHaveLength(5)
  expect(ctrl.list.more).toBe(true)
  // With pages of 5, the twelve rows arrive as 5, 5 and 2, so two further loads complete the list.
  await ctrl.list.loadMore()
  await ctrl.list.loadMore()
  expect(ctrl.list.rows).toHaveLength(12)
  expect(ctrl.list.more).toBe(false)
  await ctrl.list.refresh()
  expect(ctrl.list.rows.map(row => row.objId)).toEqual(['0', '1', '2', '3', '4'])
  expect(asked('POST /flowSign/signList')).toMatchObject({ pageNo: '1', userId: 'u-wangfang' })

  // what has been signed is gone when the user is back
  await ctrl.open(ctrl.list.rows[0])
  rows.shift()
  await settled(show())
  expect(ctrl.list.rows.map(row => row.objId)).toEqual(['1', '2', '3', '4', '5'])
})

test('a page that failed is asked for again, not skipped', async () => {
  signIn()
  let broken = false
  answer('POST /flowSign/signList', ({ pageNo }) =>
    broken ? failure() : { status: '0', t: { list: [{ objId: pageNo }], count: 11 } },
  )
  const ctrl = await opened(signListCtrl)
  broken = true
  await expect(ctrl.list.loadMore()).rejects.toThrow()
  expect(ctrl.list.failed).toBe(true)
  broken = false
  // The row carries the number of its page: a skipped page would give '1', '3'.
  await ctrl.list.loadMore()
  expect(ctrl.list.rows.map(row => row.objId)).toEqual(['1', '2'])
})
