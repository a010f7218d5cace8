import { expect, test } from 'vitest'
import { feedback } from '@/core/feedback'
import { saveSetting } from '@/core/locals'
import { settled, signIn } from '../../../test/client'
import { chooseCompanions } from './companions'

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
