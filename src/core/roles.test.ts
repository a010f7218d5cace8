import { expect, test } from 'vitest'
import { answer, signIn } from '../../test/client'
import { context } from './context'
import { saveSetting } from './locals'
import { checkIsBanZuManager, getQuanXian, getRoleList, getUnitId } from './roles'

test.each([
  [[' 5 ', '7'], 2],
  [['7', '3'], 3],
  [['8', undefined, 'x'], 1],
  [[], 1],
])('roles of the data scopes %j see level %i', (scopes, level) => {
  saveSetting(
    'user_roleList',
    scopes.map(dataScope => ({ enname: 'xsy', dataScope })),
  )
  expect(getQuanXian()).toBe(level)
})
test('without stored roles, or with rubbish in their place, nobody is a manager', () => {
  for (const text of ['{}', '{"value":"x"}', 'x']) {
    localStorage.setItem('user_roleList', text)
    expect({ level: getQuanXian(), manager: checkIsBanZuManager() }).toEqual({ level: 1, manager: false })
  }
  saveSetting('user_roleList', [{ enname: 'xsy' }, { enname: 'yjzzr' }])
  expect(checkIsBanZuManager()).toBe(true)
})

test('a refused role list answers nothing', async () => {
  signIn()
  expect(await getRoleList('u-wangfang')).toContainEqual({ enname: 'yjzzr', dataScope: '5' })
  answer('GET /user/getRoleList', () => ({ status: '1', t: [] }))
  expect(await getRoleList('u-wangfang')).toBeUndefined()
})

test('the unit of a user is the work team, else the company', () => {
  signIn()
  expect(getUnitId()).toBe('o-1')
  context.user = { ...context.user, office: undefined }
  expect(getUnitId()).toBe('c-jn')
})
