import { expect, test } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { context } from '@/core/context'
import type { Position } from '@/core/position'
import type { Photo } from '@/kit/photos/photoList'
import { answer, openScreen, settled, signIn, silence } from '../../../test/client'
import { reportPlace } from './reportPlace'

const tower = { latitude: 36.66, lontitude: 117.05 }
const nextTower = { latitude: 36.663, lontitude: 117.05 }
const office = { latitude: 36.9, lontitude: 117.4, baidujd: '117.41', addr: '工业路1号' }

function form(locatedAt?: Position) {
  signIn()
  const draft = { photos: reactive({ photos: [] as Photo[] }) }
  const here = ref(locatedAt)
  const { ctrl: place } = openScreen(() => reportPlace(draft, () => here.value))
  async function shoot() {
    draft.photos.photos.push({ file: 'shot.jpg', preview: '' })
    await settled()
  }
  return { here, place, shoot }
}

test('a report that was begun without signal and is finished in the office names the place of its photo', async () => {
  answer('GET /Location/getPosition', silence)
  const { here, place, shoot } = form()
  context.lastPosition = tower
  await shoot()
  expect(place()).toEqual(tower)
  answer('GET /Location/getPosition')
  here.value = office
  await settled()
  expect(place()).toMatchObject({ latitude: '36.66', lontitude: '117.05', addr: expect.stringMatching(/./) })
})

test.each([
  ['at the next tower', false, nextTower, '36.663'],
  ['after a drive with the phone put away', true, nextTower, '36.663'],
  ['where the form has located the user', false, { ...office, latitude: 36.9001 }, 36.9],
  ['where only a rough fix says otherwise', false, { ...office, latitude: 36.91, accuracy: 2000 }, 36.9],
])('a photo that is taken %s names that place', async (_case, isPutAway, fix, latitude) => {
  context.lastPosition = office
  const { place, shoot } = form(office)
  if (isPutAway) {
    context.lastPosition = undefined
    await nextTick()
    await shoot()
  }
  context.lastPosition = fix
  if (!isPutAway) await shoot()
  await settled()
  expect(place()).toMatchObject({ latitude, addr: expect.stringMatching(/./) })
})
