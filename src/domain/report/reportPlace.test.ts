import { expect, test } from 'vitest'
import { nextTick, reactive, ref } from 'vue'
import { context } from '@/core/context'
import type { Position } from '@/core/position'
import type { Photo } from '@/kit/photos/photoList'
import { openScreen } from '../../../test/client'
import { reportPlace } from './reportPlace'

const tower = { latitude: 36.66, lontitude: 117.05 }
const office = { latitude: 36.9, lontitude: 117.4, baidujd: '117.41', addr: '工业路1号' }

test.each<[string, Position, Position]>([
  ['finished in the office, names the place of its photo', office, tower],
  ['finished at the tower has the address too', { ...office, ...tower }, { ...office, ...tower }],
])('a report that was begun without signal and is %s', async (_case, laterAt, place) => {
  const draft = { photos: reactive({ photos: [] as Photo[] }) }
  const here = ref<Position>()
  const { ctrl } = openScreen(() => reportPlace(draft, () => here.value))
  context.lastPositon = tower
  draft.photos.photos.push({ file: 'shot.jpg', preview: '' })
  await nextTick()
  here.value = laterAt
  await nextTick()
  expect(ctrl()).toEqual(place)
})
