import { reactive, shallowRef } from 'vue'
import { alert, choose, confirm, loading, once, toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { refusalText } from '@/core/refusals'
import { whenOutdated } from '@/core/renewal'
import { goto } from '@/core/screens'
import { isUser, keepEntered } from '@/kit/saving'
import { showsTheSame } from '@/kit/form'
import { loadOnce, unlessLost } from '@/kit/load'
import { photoList, toRecord } from '@/kit/photos'
import { addressOf } from '@/kit/record/storedFiles'
import { businessTables } from '../assumed'
import { type Business, type Corrections, correctText } from '../correction'
import { getRwdRoleFlag } from '../roles'
import { hasEnded } from '../sheet'
import { isPast, leads, membersStep, signatureDue, signStep, standsAt, type Step } from '../steps'
import { completion } from './completion'
import { askUser, fromUser, saveGzrwdList, type SheetDetail } from './requests'

const modeCodes = ['01', '02']

export const correctable = [
  { key: 'equipName', label: '设备名称', max: 100 },
  { key: 'wRemarks', label: '备注', max: Infinity },
] as const

type Signature = NonNullable<SheetDetail['signList']>[number]
export const signatureLabel = (step: Step, given: Signature) => `${step.name} ${given.personName ?? ''}`

const say = (text: string) => toast(text, 'bottom')
/** Why the user cannot sign at this step: it is past, somebody else has to sign, or it is too early. */
function reminder(sheet: SheetDetail, { role, code }: Step) {
  if (isPast(sheet, code)) return '此处已签名！'
  // nobody is told to call himself
  if (leads(sheet, role)) return '还没有到这一步！'
  if (role === 'gzrwdfzr') return '此处应由工作负责人签名，请致电联系！'
  return standsAt(sheet, code) ? '此处应由任务单小组负责人签名，请致电联系！' : '还没有到这一步！'
}

/** One work task sheet, on its way from the first signature to the last. */
export function GzrwdAddCtrl({ item: { id } }: { item: { id: string } }) {
  const sheet = shallowRef<SheetDetail>()
  const current = () => sheet.value!

  // ---- photos
  const photos = photoList({
    camera: { targetWidth: 640, targetHeight: 1139, quality: 50 },
    gallery: false,
    to: toRecord({
      url: '/Image/upload',
      accepted: 'body',
      when: 'now',
      owner: () => `rwdJtz-${id}`,
      fields: () => ({ type: 'rwdJtz', rwdId: id }),
      listed: () => fromUser('/User/getGzrwdDetail', { id }),
    }),
    taken() {
      say('拍照上传成功！')
      void reload()
    },
    notSent: '上传图片',
  })
  void photos.restore()

  /** Why the server did not give it: a colleague may have deleted it. */
  let whyNot = ''
  async function reload() {
    const answer = await askUser<SheetDetail>('/User/getGzrwdDetail', { id }, 15_000)
    const { t } = answer
    whyNot = t ? '' : refusalText(answer)
    if (!t) return false
    sheet.value = t
    ending.show()
    if (!t.picList) return
    // photos that have gone up are in `picList` now
    photos.photos = photos.photos.filter(photo => !photo.sent)
    await photos.showStored(t.picList.map(picture => ({ preview: addressOf(picture) })))
  }
  const state = loadOnce(reload)
  const ending = completion(current, state, reload)
  whenOutdated(() => {
    void reload()
    if (ending.texts) void ending.loadTexts()
  })

  // ---- permit mode and end type
  const chosen = reactive({ licenseMode: '', endType: '' })
  const codeOf = (key: keyof typeof chosen) => chosen[key] || (current()[key] ?? '')
  const modeText = ({ mode }: Step) => mode?.texts[modeCodes.indexOf(codeOf(mode.key))]
  const chooseMode = once(async ({ code, mode }: Step) => {
    const { key, title, texts } = mode!
    // colleagues move a sheet on, and replace its leaders
    const [roles] = await loading(() => Promise.all([getRwdRoleFlag(), unlessLost(reload())]))
    if (!roles) return
    if (!roles.includes('gzrwdfzr') || !leads(current(), 'gzrwdfzr')) return say('此处应由工作负责人操作！')
    if (!standsAt(current(), code)) return say(isPast(current(), code) ? `已选择过${title}` : '还没有到这一步')
    const buttons = texts.map(text => ({ text }))
    const at = await choose(title, buttons, '取消')
    if (at === undefined) return
    // the request writes both modes: the one that was chosen at the other step goes with it
    const both = { licenseMode: codeOf('licenseMode'), endType: codeOf('endType'), [key]: modeCodes[at] }
    if (await loading(() => saveGzrwdList(id, both))) chosen[key] = modeCodes[at]
  })

  // ---- signatures
  const signatures = (step: Step) => asList(current().signList).filter(({ workStatus }) => workStatus === step.code)
  /**
   * Colleagues correct a sheet while it goes round, and replace its leaders: nobody signs what he has not read, or what
   * is another's to sign by now. Under the pad the sheet may be read again, as a photo goes up: `seen` is what he has read
   * before.
   */
  function isAsSeen(seen: unknown[]) {
    let now = seen
    async function renew() {
      const isRead = await reload()
      now = [signatureDue(current())?.code, ...texts()]
      if (whyNot) say(whyNot)
      return whyNot ? 'told' : isRead
    }
    return showsTheSame(() => now, renew)
  }
  function texts() {
    const { equipName, planStartDate, planEndDate, names, wRemarks } = current()
    return [equipName, planStartDate, planEndDate, names, wRemarks]
  }
  const sign = once(async (step: Step) => {
    const isDue = () => standsAt(current(), step.code) && leads(current(), step.role)
    async function mayBegin() {
      // whom the user is told to call may have signed since the sheet was loaded
      if (!isDue()) await loading(reload)
      if (!isDue()) say(reminder(current(), step))
      // the signature moves the sheet on, and its mode could not be chosen any more
      else if (step.mode && !modeText(step)) await chooseMode(step)
      return (isDue() && (!step.mode || !!modeText(step))) || 'told'
    }
    // the sheet may have been read again by now: the pad would cover what a colleague has corrected
    if (!(await showsTheSame(texts, mayBegin))) return
    const seen = [step.code, ...texts()]
    await signStep({ id }, step, () => isAsSeen(seen))
  })
  /**
   * A leader who has been replaced has signed in his own name: his successor does not draw that signature anew. Nor does
   * anybody once a later step is signed, or the sheet has ended.
   */
  const maySignAnew = ({ code, role }: Step, { personName }: Signature) =>
    leads(current(), role) &&
    (code === membersStep || !personName || isUser(personName)) &&
    !hasEnded(current()) &&
    !asList(current().signList).some(({ workStatus }) => Number(workStatus) > Number(code))
  async function signAnew(step: Step, given: Signature) {
    if (!(await confirm('提示', '确定修改签名照片?'))) return
    const what = { businessTable: businessTables.signature, businessId: given.id, businessField: 'signPath' } as const
    const whose = given.personName ? { name: given.personName } : 'user'
    goto('updateSign', { item: { ...what, businessContent: given.signPath ?? '' }, whose, caption: step.content })
  }

  const corrections = reactive<Corrections>({})
  keepEntered({ corrections }, { state })
  async function correct({ key, max }: (typeof correctable)[number]) {
    const what = { businessTable: businessTables.sheet, businessId: id, businessField: key }
    const how = {
      max,
      shown: () => current()[key],
      load: reload,
      send: (params: Business) => askUser('/User/updateBusiness', params),
    }
    if ((await correctText(what, how, corrections)) && key === 'equipName') tellSigners()
  }
  /** The signatures stay where the place of the work has been corrected: who has given them has read another one. */
  function tellSigners() {
    const names = asList(current().signList).flatMap(({ personName }) => personName ?? [])
    const others = [...new Set(names)].filter(name => !isUser(name)).join('、')
    if (others) void alert('提示', `${others}已签名，请通知其核对修改后的设备名称。`)
  }

  return {
    state,
    sheet,
    photos,
    ending,
    modeText,
    chooseMode,
    signatures,
    sign,
    maySignAnew,
    signAnew,
    corrections,
    correct,
  }
}
