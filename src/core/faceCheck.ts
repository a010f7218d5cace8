import { face } from '@/plugins/face'
import { context } from './context'
import { alert, showToastTop } from './feedback'
import { http } from './http'
import { locals } from './locals'
import { getUserLoginTime, loginTail } from './session'
import { askUserRecord, getHotAppversion, takeOver } from './version'

declare module './context' {
  interface Context {
    /** "1" from the announcement of a face check until its end. */
    faceCheckStatus?: string
  }
}

/** The id of the group in which the face kit keeps the company's faces; nothing until the first is registered. */
export async function companyFaceGroup() {
  const answer = await http<string>({ method: 'post', url: '/sys/getGroupId' })
  // only "ok" is known. Any other word means "none", even "error": else a company could never register its first face
  return answer.flag === 'ok' ? answer.t : undefined
}

/** Whether the user has registered his face on this phone. */
export const hasFace = () => locals.get(`${context.user.id}_face`) === '1'
/** From now on the user's logins on this phone are renewed by his face. It never stands in for the password. */
export function faceRegistered() {
  locals.set(`${context.user.id}_face`, '1')
  locals.set('loginType', '1')
}

const day = 24 * 60 * 60 * 1000
/** Asks for the user's face a day after his last login, if he has registered it. */
export function faceCheck() {
  const loginTime = getUserLoginTime()
  if (locals.get('loginType') !== '1' || !context.user.loginTime || !loginTime) return
  if (Date.now() - loginTime < day) return
  context.city = context.user.companyName ?? ''
  showToastTop('人脸识别信息已过期,需要重新校验!')
  context.faceCheckStatus = '1'
  // when the toast has been read
  setTimeout(() => void faceRecognition(), 2000)
}

/**
 * The server names the company's group, the phone compares the face in front of it with the user's in that group, and
 * the server gives his record anew. A check that fails is repeated at the next return to the app.
 */
async function faceRecognition() {
  const title = '人脸识别'
  try {
    const groupId = await companyFaceGroup()
    if (!groupId) return await alert(title, '未登记人脸，请先登记!')
    const seen = await face.recognise(`QAV_${context.user.loginName}`, groupId).catch(() => undefined)
    if (seen?.status !== 'ok') return await alert(title, '人脸识别未通过，请重试!')
    const user = await askUserRecord((await getHotAppversion())?.release)
    if (!user) return await alert(title, '未能更新登录信息，请稍后重试!')
    if (takeOver(user, '1')) await loginTail('face')
  } finally {
    context.faceCheckStatus = ''
  }
}
