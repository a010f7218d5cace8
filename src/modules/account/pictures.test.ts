import { context } from '@/core/context'
import { locals } from '@/core/locals'
import { expect, test } from 'vitest'
import {
  answer,
  askedAll,
  client,
  localFile,
  openScreen,
  question,
  settled,
  signIn,
  silence,
  tapQuestion,
  tapSheet,
  toasts,
} from '../../../test/client'
import { faceCtrl } from './face'
import { personalCenterCtrl } from './personalCenter'

test('a new profile picture is shown and kept; one that did not go up leaves the old one', async () => {
  signIn()
  client.script['Camera takePicture'] = localFile('me.jpg')
  const { picture, changePicture } = openScreen(personalCenterCtrl).ctrl
  expect(picture.value).toBe('img/photo.jpg')
  void changePicture()
  await tapSheet('相机')
  await settled()
  expect(askedAll('POST /image/upload')[0]).toMatchObject({
    params: { type: 'sctx', empCode: 'E1001' },
    files: [{ field: 'file', name: 'me.jpg', type: 'image/jpeg' }],
  })
  const shown = picture.value
  expect(shown).toContain(`${context.serverStaticUrl}/upload/sctx/`)
  expect(locals.getObject('user').photo).toBe(context.user.photo)

  answer('POST /image/upload', silence)
  void changePicture()
  await tapSheet('图库')
  await settled()
  expect(question()).toMatchObject({ title: '上传头像', text: '网络不稳定，请重新上传!' })
  expect(picture.value).toBe(shown)
})

test('whose picture is shown', () => {
  signIn()
  const { picture } = openScreen(personalCenterCtrl).ctrl
  Object.assign(context.user, { photo: '/a.jpg', avatar: 'https://province/b.jpg' })
  expect(picture.value).toBe(`${context.serverStaticUrl}/a.jpg`)
  context.provincial = '1'
  expect(picture.value).toBe('https://province/b.jpg')
})

const operations = { 1: 'createGroup', 3: 'register', 4: 'unregister', 5: 'join', 6: 'leave' } as const
type Code = keyof typeof operations
/** What the face kit was asked to do, step by step. */
const steps = () =>
  client.native.flatMap(([, , [type, code, person, group, groupName, picture]]) =>
    type === 15 ? { does: operations[code as Code], person, group, groupName, picture } : [],
  )
function face(photo = '', refused?: (typeof operations)[Code]) {
  signIn()
  context.user.photo = photo
  client.script['15'] = (code: Code) =>
    JSON.stringify(operations[code] === refused ? { status: 'no' } : { status: 'ok', groupId: 'g9' })
  const { ctrl } = openScreen(faceCtrl)
  ctrl.picture.value = localFile('face.jpg')
  return ctrl
}
const [me, company, file] = ['QAV_liwei', '泉城供电公司', 'file:///data/face.jpg']

test('the first face of a company makes its group', async () => {
  // how the server says "none" is not known: it may be this
  answer('POST /sys/getGroupId', () => ({ flag: 'error' }))
  await settled(face().zhuce())
  expect(steps()).toEqual([
    { does: 'register', person: me, group: '', groupName: company, picture: file },
    { does: 'createGroup', person: me, group: '', groupName: company, picture: '' },
    { does: 'join', person: me, group: 'g9', groupName: company, picture: '' },
  ])
  expect(askedAll('POST /image/uploadImageForNewURL')[0].params).toEqual({
    type: 'faceSavePicAndGroupId',
    ifkgId: 'g9',
    userId: 'u-liwei',
    fileName: 'face.jpg',
    officeId: 'c-jn',
  })
  expect(toasts()).toEqual(['注册成功！'])
  expect(question()?.text).toBe('注册成功!')
  // who opens the screen again is not asked to register as if he had no face
  expect(openScreen(faceCtrl).ctrl.again).toBe(true)
})

test('a new face replaces the old one', async () => {
  answer('POST /sys/getGroupId', () => ({ flag: 'ok', t: 'g1' }))
  await settled(face('/old.jpg').reZhuce())
  expect(steps()).toMatchObject([
    { does: 'unregister' },
    { does: 'register' },
    { does: 'leave', group: 'g1' },
    { does: 'join', group: 'g1' },
  ])
  expect(askedAll('POST /image/uploadImageForNewURL')[0].params.type).toBe('faceSavePic')
})

test('who has a picture and no face yet can register one', async () => {
  answer('POST /sys/getGroupId', () => ({ flag: 'ok', t: 'g1' }))
  await settled(face('/old.jpg', 'unregister').reZhuce())
  expect(steps().map(({ does }) => does)).toEqual(['unregister', 'register', 'join'])
  expect(question()?.text).toBe('注册成功!')
})

test('the old face stays when the new picture cannot be read', async () => {
  const ctrl = face('/old.jpg')
  client.files.clear()
  await settled(ctrl.reZhuce())
  expect(steps()).toEqual([])
  expect(question()?.text).toBe('网络不稳定，请重新注册!')
})

test('who has lost the old face and got no new one is told so, and can try again', async () => {
  const ctrl = face('/old.jpg', 'register')
  await settled(ctrl.reZhuce())
  expect(await tapQuestion('确定')).toContain('当前没有已注册的人脸')
  client.native = []
  await settled(ctrl.reZhuce())
  expect(steps().map(({ does }) => does)).toEqual(['register'])
})
