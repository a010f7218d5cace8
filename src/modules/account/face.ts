import { context } from '@/core/context'
import { companyFaceGroup, faceRegistered, hasFace } from '@/core/faceCheck'
import { alert, busy, once, showToastTop } from '@/core/feedback'
import { upload, whyNotSent } from '@/core/upload'
import { files } from '@/plugins/files'
import { face } from '@/plugins/face'
import { ref } from 'vue'
import { choosePicture } from './picture'

const title = '人脸识别'
/** A step that the face kit has refused. */
class FaceRefused extends Error {}
async function accepted(step: ReturnType<typeof face.register>) {
  const answer = await step
  if (answer.status !== 'ok') throw new FaceRefused()
  return answer
}

const whyFailed = (failure: unknown) =>
  failure instanceof FaceRefused ? '人脸未能识别，请换一张照片!' : (whyNotSent(failure) ?? '网络不稳定，请重新注册!')

/**
 * Registers the user's face, by which the login knows him: the phone's face kit keeps the face in the company's group,
 * the server the picture and the group's id.
 */
export function faceCtrl() {
  const { user } = context
  // the names under which the face kit keeps the user and his group
  const [person, company] = [`QAV_${user.loginName}`, user.company?.name ?? '']
  /**
   * True when the user has a registered face, which a new one replaces. `hasFace` is asked too, because his record gets
   * the picture of a new face only later.
   */
  const again = !!user.photo || hasFace()
  const picture = ref(user.photo ? context.serverStaticUrl + user.photo : '')
  /** True from the deletion of the old face until the new one is registered. */
  let deleted = false

  async function selectPic() {
    const failed = () => alert('上传图片', '网络不稳定，请重新上传!')
    picture.value = (await choosePicture(context.photo.dangerOptions, failed)) || picture.value
  }

  /** Registers the picture. A face that replaces another one leaves the company's group first, and joins it anew. */
  async function enrol({ replaces }: { replaces: boolean }) {
    const groupId = await companyFaceGroup()
    await accepted(face.register(person, company, picture.value))
    if (groupId) {
      if (replaces) await accepted(face.leave(person, groupId, company))
      await accepted(face.join(person, groupId, company))
      return save({ type: 'faceSavePic' })
    }
    // nobody of the company has registered before: its group is made now
    const made = await accepted(face.createGroup(person, company))
    await accepted(face.join(person, made.groupId!, company))
    await save({ type: 'faceSavePicAndGroupId', ifkgId: made.groupId })
  }
  function save(what: { type: string; ifkgId?: string }) {
    const fileName = picture.value.split('/').pop()
    const fields = { ...what, userId: user.id, fileName, officeId: user.company?.id }
    return upload({ url: '/image/uploadImageForNewURL', file: picture.value, fields, accepted: 'unrefused' })
  }

  async function done() {
    faceRegistered()
    showToastTop('注册成功！')
    await alert(title, '注册成功!')
  }
  /** Whether there is a picture; without one the user is asked for it. */
  function hasPicture() {
    if (picture.value.trim()) return true
    showToastTop('请选择图片或拍照')
    return false
  }

  const zhuce = once(async () => {
    if (!hasPicture()) return
    try {
      await busy('加载中...', () => enrol({ replaces: false }))
    } catch (failure) {
      return alert(title, whyFailed(failure))
    }
    await done()
  })

  /** Deletes the old face only when the new picture can be read. */
  const reZhuce = once(async () => {
    if (!hasPicture()) return
    try {
      await busy('加载中...', async () => {
        if (!(await files.read(picture.value)).size) throw new Error('an empty picture')
        deleted ||= (await face.unregister(person, company)).status === 'ok'
        // the user may have a picture and no registered face that could be deleted
        await enrol({ replaces: deleted })
      })
    } catch (failure) {
      return alert(title, deleted ? '重新注册未成功，当前没有已注册的人脸，请重新注册!' : whyFailed(failure))
    }
    deleted = false
    await done()
  })
  return { person, again, picture, selectPic, zhuce, reZhuce }
}
