import { expect, test } from 'vitest'
import { swipe } from './swipe'

test.each([
  ['to the left', [-80, 10], 'next'],
  ['to the right', [80, -10], 'last'],
  ['down the list, with a drift', [-80, 200], undefined],
])('a finger that goes %s', (_way, [across, down], expected) => {
  let turned: string | undefined
  const finger = swipe({ TurnLeft: () => (turned = 'next'), TurnRight: () => (turned = 'last') })
  // one object for the whole movement, as some browsers have it
  const touch = { clientX: 200, clientY: 300 }
  finger.touchstartPassive({ touches: [touch] } as unknown as TouchEvent)
  touch.clientX += across
  touch.clientY += down
  finger.touchendPassive({ changedTouches: [touch] } as unknown as TouchEvent)
  expect(turned).toBe(expected)
})
