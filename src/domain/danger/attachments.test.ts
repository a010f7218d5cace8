import { expect, test } from 'vitest'
import { askedAll, client, localFile, openScreen, settled, signIn, tapQuestion } from '../../../test/client'
import { riskPhotos } from './attachments'

test('a copy that is drawn while its report goes out belongs to that report, not to the next one', async () => {
  signIn('liwei')
  client.script['Camera takePicture'] = localFile('shot.jpg')
  client.script.editPhoto = localFile('drawn.jpg')
  let owner = 'first'
  const { ctrl: list } = openScreen(() =>
    riskPhotos({ owner: () => owner, mark: () => [], when: 'now', marking: true, keep: true }),
  )
  void list.take()
  await settled()
  owner = 'next'
  list.clear()
  await tapQuestion('确定')
  await settled()
  expect(askedAll('POST /image/upload').map(({ params }) => params.opid)).toEqual(['first', 'first'])
  expect(list.photos).toEqual([])
})
