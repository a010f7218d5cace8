import { randomInt } from 'node:crypto'
import { type Answers, no, openRequests, Reply, yes } from '../answers'
import { addMenus } from '../menus'
import { record } from '../session/session'
import { keepUpload, pictureTypes } from '../session/uploads'
import { extendWorld, part, type World } from '../world'

addMenus('我的工作', 200, ['个人中心', 'personalCenter'], ['设置', 'setting'])

const emailOf = ({ loginName }: { loginName: string }) => `${loginName}@demo.cn`
const byEmail = (world: World, email: string) => world.people.filter(person => emailOf(person) === email)
const firstPassword = '123456'
/** Addresses that a reset code was mailed to and that have not been reset since. */
const asked = part(() => new Set<string>())

/** The group of faces that a company has, by the company's id. */
const faceGroups = part(() => new Map<string, string>())

pictureTypes.sctx = (path, { empCode }, world) => {
  const person = world.people.find(one => one.empCode === empCode)
  if (person) person.photo = path
  return path
}
pictureTypes.faceSavePic = (path, { userId }, world) => {
  world.person(userId)!.photo = path
  return { status: '1' }
}
pictureTypes.faceSavePicAndGroupId = (path, params, world, call) => {
  faceGroups(world).set(params.officeId, params.ifkgId)
  return pictureTypes.faceSavePic(path, params, world, call)
}

/** The help document: one page, written as plainly as the format allows. */
const help = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 420 300]/Contents 4 0 R/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>endobj
4 0 obj<</Length 52>>stream
BT /F 22 Tf 40 220 Td (Field client: user guide) Tj ET
endstream endobj
trailer<</Root 1 0 R>>`
extendWorld(world =>
  world.uploads.set('/qav_help.doc', { type: 'application/pdf', content: new TextEncoder().encode(help) }),
)

openRequests('POST /sys/validatorMail', 'POST /sys/sendValidateCode', 'POST /sys/midifyPassword', 'GET /qav/qav.png')
/** The user's own data, the password, and what the about screen shows. */
export const answers: Answers = {
  'POST /sys/getEmpInfo': ({ id }, world) => {
    const person = world.person(id)!
    return yes({ ...record(person), email: emailOf(person) }, '1')
  },
  'POST /sys/updateMessageFlag': ({ id, messageFlag }, world) => {
    world.person(id)!.messageFlag = messageFlag
    return { status: '1' }
  },
  'POST /avatar': (params, world, call) => pictureTypes.sctx(keepUpload(world, call, 'sctx'), params, world, call),

  // the provincial server knows the user by the session and names its parameters otherwise
  'POST /modifyPassword': ({ password, oldPassword, newpassword, newPassword }, _world, { user }) => {
    if (user!.password !== (password ?? oldPassword)) return no('原密码错误')
    user!.password = newpassword ?? newPassword
    return { status: '0', flag: '密码修改成功，请重新登录' }
  },
  'POST /sys/validatorMail': ({ email }, world) => byEmail(world, email).length,
  'POST /sys/sendValidateCode': ({ email }, world) => {
    if (!byEmail(world, email).length) return { num: 0 }
    const code = String(randomInt(100_000, 1_000_000))
    asked(world).add(email)
    console.log(`Mail to ${email}: 验证码 ${code}`)
    return { num: 1, code }
  },
  'POST /sys/midifyPassword': ({ managerEmail }, world) => {
    if (!asked(world).delete(managerEmail)) return no('重置失败，请先获取验证码')
    for (const person of byEmail(world, managerEmail)) person.password = firstPassword
    return { status: '1', flag: `密码已恢复为初始密码${firstPassword}` }
  },

  'POST /sys/getGroupId': (_params, world, { user }) => {
    const t = faceGroups(world).get(user!.company.id)
    return t ? { flag: 'ok', t } : { flag: 'none' }
  },
}
export const otherAnswers: Answers = {
  /** The code that leads a colleague's phone to the client. */
  'GET /qav/qav.png': async (_params, _world, { origin }) => {
    const { default: code } = await import('qrcode')
    return new Reply(200, new Uint8Array(await code.toBuffer(origin, { width: 600 })), 'image/png')
  },
}
