import { expect, test } from 'vitest'
import { problems } from '../../../demo/detection/problems'
import { detections } from '../../../demo/detection/store'
import { client, signIn } from '../../../test/client'
import { isSettled, qxItemOf } from './problems'

test('a problem counts as settled only when somebody has dealt with it, also on a line with "#" in its name', async () => {
  signIn()
  const problem = problems(client.world).find(({ state }) => state === '01')!
  const { towerId } = detections(client.world).find(({ id }) => id === problem.detectionId)!
  const tower = client.world.tower(towerId)!
  tower.lineName = '220kV泉东#1线'
  const item = qxItemOf({ ...tower, towerId }, problem.id)
  expect(await isSettled(item)).toBe(false)
  problem.state = '03'
  expect(await isSettled(item)).toBe(true)
})
