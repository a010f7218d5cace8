/*
 * Checks the menus that `menusOf` gives to everybody in the demo world, in the usual edition and
 * in the O&M one. The tests look at the size of the menus, at the screens behind the entries and
 * at who finds the screens of a review.
 */
import { expect, test } from 'vitest'
import { client, shownScreen, signIn, toasts } from '../test/client'
import { openMenu } from '@/modules/home/openMenu'
import { isNativePage } from '@/domain/towers/navigation'
import { groups, menusOf } from './menus'

const everybodys = (om: boolean) => client.world.people.map(one => ({ one, ...menusOf(client.world, one, om) }))

test('every group is in the menu of somebody, and nobody has more than he can look through', () => {
  const menus = [...everybodys(false), ...everybodys(true)]
  // Both editions are pooled because each hides groups that the other shows; one holder in either
  // is enough.
  expect(groups().filter(name => !menus.some(({ menuList }) => menuList.some(group => group.name === name)))).toEqual(
    [],
  )
  const amounts = menus.map(({ one, menuList }) => ({
    who: one.loginName,
    entries: menuList.flatMap(group => group.menuListForAPP).length,
    most: one.positionId === '88' || one.positionId === '8' ? 100 : 70,
  }))
  // An empty menu fails too. Comparing the filtered list with `[]` makes a failure show the login
  // names and amounts.
  expect(amounts.filter(({ entries, most }) => !entries || entries > most)).toEqual([])
})

test('every entry leads to a screen', async () => {
  signIn()
  const urls = everybodys(false)
    .concat(everybodys(true))
    .flatMap(({ menuList }) => menuList.flatMap(group => group.menuListForAPP.map(({ url }) => url)))
  // Collected rather than asserted one by one, so that a single run names every dead entry.
  const nowhere = []
  for (const url of new Set(urls)) {
    if (isNativePage(url) || url === 'position') continue
    await openMenu({ url })
    if (shownScreen()?.name !== url) nowhere.push(url)
  }
  expect([nowhere, toasts()]).toEqual([[], []])
})

test('who applies for a change of the ledger, and who decides on it, finds the applications', () => {
  const finds = everybodys(false).filter(({ menuList }) =>
    menuList.some(({ menuListForAPP }) => menuListForAPP.some(({ url }) => url === 'dsjTzApplyList')),
  )
  const people = ['liwei', 'wangfang', 'zhaolei', 'zhouqiang', 'sunhao', 'liuyang']
  // Others may find the entry as well; only these must.
  expect(finds.map(({ one }) => one.loginName)).toEqual(expect.arrayContaining(people))
})

test('in the O&M edition everybody who takes a step of the older review finds it', () => {
  const finds = everybodys(true).filter(({ menuList }) => menuList.some(({ name }) => name === '运检旧版'))
  const people = ['liwei', 'wangfang', 'sunhao', 'liuyang']
  expect(finds.map(({ one }) => one.loginName)).toEqual(expect.arrayContaining(people))
})
