import { computed, reactive, shallowRef } from 'vue'
import { getNowFormatDate } from '@/core/dates'
import { alert, confirm, loading, toast } from '@/core/feedback'
import { type Answer, ok, tellFailed } from '@/core/http'
import { asList } from '@/core/locals'
import { back, goHome, whetherShown } from '@/core/screens'
import { recordDraft } from '@/kit/saving'
import { enterInto } from '@/kit/form'
import { type BlockCode, blockOf, blocks, stageOf } from './blocks'
import {
  type Cycle,
  deviceOf,
  findNewestPacketHisList,
  getWorkJdxByTowerJdxRwd,
  isSecurityLine,
  mount,
  removal,
  sendsPackets,
  simulateSendGpsPacket,
  type Wire,
  type WireForm,
  type WireItem,
  workJdxForm,
} from './requests'
import { wirePhotos } from './wirePhotos'

/**
 * What the phone keeps: the record itself is read from the server at each opening, and the entries are laid over it.
 */
interface Entries {
  /** The device that the user has chosen, with its towers: the server is asked for the record of these. */
  device?: Wire
  entered: Wire
  /** Whether `entered` is for the mount or for the removal. */
  block?: BlockCode
  /** When the unsent photo was taken: without signal it may arrive days later. */
  photographed?: string
}
const noEntries = (): Entries => ({ entered: {}, device: undefined, block: undefined, photographed: undefined })

/** The record of one wire, as `workJdxForm` shows and changes it. */
export function wireRecord(item: WireItem) {
  const readOnly = item.isReadOnly === '0' // "0" is read-only, although the name suggests the opposite
  const isShown = whetherShown()
  /** The record as the server has it. */
  const stored = shallowRef<Wire>({ gpsType: item.gpsType })
  /** What the server offers to choose from. */
  const offered = shallowRef<WireForm>({})
  /** When each device was mounted before, by its code: a late answer is not shown for another device. */
  const cycles = reactive<Record<string, Cycle[] | undefined>>({})
  /** A request about the device got no answer: nothing is saved until one does. */
  const lacksAnswer = shallowRef(false)

  // ---- what the user enters

  const draft = recordDraft<Entries>({
    name: `workJdxForm_${item.id ?? `${item.rwdId}_${item.gpsType}`}`,
    fresh: noEntries,
    ownNote: true,
    photos: () => wirePhotos({ taken: photoTaken, arrived: photoArrived }),
  })
  /** The server's record with the user's entries over it. */
  const wire = computed((): Wire => ({ ...stored.value, ...(!readOnly && draft.form.entered) }))
  function enter(values: Wire): void {
    enterInto(draft.form, { block: blockOf(stored.value), entered: { ...draft.form.entered, ...values } })
  }
  function photoTaken(): void {
    enterInto(draft.form, { block: blockOf(stored.value), photographed: getNowFormatDate() })
  }
  function photoArrived(path: string): void {
    const { photo, time, opType } = blocks[blockOf(stored.value)]
    enter({ [photo]: path })
    // `opType` says which time is taken from the photo: that of the mount (1) or of the removal (2)
    const isTimedByPhoto = Number(stored.value.opType) === opType
    if (isTimedByPhoto) enter({ [time]: draft.form.photographed ?? getNowFormatDate() })
  }
  const hasEntries = () => !!draft.form.photographed || Object.values(draft.form.entered).some(Boolean)
  /** Forgets all but the chosen device. */
  function forgetEntries() {
    void draft.photos.discard()
    const { device } = draft.form
    Object.assign(draft.form, { ...noEntries(), device })
  }

  // ---- what the server has

  let hasShown = false
  function show(record: Wire) {
    hasShown = true
    const mountStatus = String(record.mountStatus ?? '')
    stored.value = { rwdId: item.rwdId, gpsType: item.gpsType, ...record, mountStatus }
    lacksAnswer.value = false
    if (readOnly) return
    // the mount has been saved since the user entered this: its photo and signature are not those of the removal
    if (draft.form.block && draft.form.block !== blockOf(stored.value)) {
      if (mountStatus === removal) tellMounted(stored.value)
      forgetEntries()
    }
    takeReportedTime()
    if (mountStatus === removal) checkRemoval()
  }
  function forgetTime(time: 'insrallDate' | 'demolitionDate') {
    const { [time]: _, ...entered } = draft.form.entered
    enterInto(draft.form, { entered })
  }
  /** The device has reported since the photo was taken: its own time replaces that of the photo. */
  function takeReportedTime() {
    const { time } = blocks[blockOf(stored.value)]
    const { entered, photographed } = draft.form
    if (stored.value[time] && photographed && entered[time] === photographed) forgetTime(time)
  }
  /**
   * Tells the user when the device has not reported its removal. The removal time of a grounding wire is then that of
   * its photo (`opType` 2); the one of a security line is chosen from the device's history.
   */
  function checkRemoval() {
    if (!sendsPackets(stored.value) || stored.value.demolitionDate) return
    if (!wire.value.demolitionDate) toast('请检查设备是否拆除！', 'bottom')
    if (!isSecurityLine(item)) stored.value = { ...stored.value, opType: 2 }
  }

  /** Sends a request about the device, and tells the user when it is refused or gets no answer. */
  async function askAboutDevice(request: () => Promise<Answer<Wire>>) {
    const tell = (refusal?: string) => toast(refusal || '数据异常，安装或拆除！', 'bottom')
    const answer = await loading(request).catch(failure => void tellFailed(failure, () => tell()))
    if (!answer) lacksAnswer.value = true
    else if (!ok(answer, '0')) tell(answer.flag)
    return answer
  }
  async function loadCycles(jdxCode: string) {
    const answer = await findNewestPacketHisList(jdxCode)
    cycles[jdxCode] = ok(answer, '0') ? (answer.t ?? undefined) : []
    if (!ok(answer, '0')) toast('获取历史挂载失败！', 'bottom')
  }
  /** The server's record of a device on its towers. A refusal may bring one too. */
  async function recordOf(device: Wire) {
    if (isSecurityLine(item)) void loadCycles(device.groundwireNo!)
    const answer = await askAboutDevice(() => getWorkJdxByTowerJdxRwd(item, device))
    return answer?.t
  }

  /** The stored record; nothing when the server does not give it, which the user has been told. */
  async function storedRecord() {
    const answer = await workJdxForm(item)
    const record = ok(answer, '0') ? answer.t?.workTaskListGroundwire : undefined
    if (!record) void alert(answer.flag || '保存失败', '')
    return record
  }

  async function load() {
    const answer = await workJdxForm(item)
    if (!ok(answer, '0') || !answer.t) {
      if (isShown()) void confirm('提示信息', answer.flag || '未获取到该记录!').then(goHome)
      return false
    }
    offered.value = answer.t
    await draft.settle()
    const loaded = answer.t.workTaskListGroundwire ?? {}
    if (loaded.groundwireNo) cycles[loaded.groundwireNo] = answer.t.newestPacketHisList
    if (draft.isInDoubt()) {
      // it stands as it was sent
      const { device, block } = draft.form
      const record = device ? { ...device, ...(await recordOf(device)) } : loaded
      stored.value = { rwdId: item.rwdId, gpsType: item.gpsType, ...record, mountStatus: block }
      return
    }
    if (isRemovedByOther(loaded)) {
      await draft.discard()
      show(loaded)
      void alert('提示', '该记录已进入下一步，您的修改没有保存。').then(() => !readOnly && isShown() && back())
      return
    }
    const { device } = draft.form
    if (readOnly || !device) return show(loaded)

    const record = await recordOf(device)
    if (!record) {
      lacksAnswer.value = true
      // the form shows at least which device was chosen
      if (!stored.value.groundwireNo) stored.value = { ...device, mountStatus: '' }
      return
    }
    // only when the form opens: a form that was open already goes on with the removal of this device
    if (!hasShown && isMountedMeanwhile(record)) {
      tellMounted(record)
      await draft.discard()
      return show(loaded)
    }
    show(record)
  }
  /**
   * A colleague has recorded the removal that was begun here. Saved as well, it would replace his name, time and
   * signature; and its draft could never be sent.
   */
  const isRemovedByOther = ({ ccSign }: Wire) =>
    !!ccSign && draft.form.block === removal && ccSign !== draft.form.entered.ccSign
  /**
   * The draft of a new record was for the mount of a device that is mounted by now. The form then begins empty, for the
   * next device.
   */
  const isMountedMeanwhile = ({ mountStatus }: Wire) =>
    !item.id && String(mountStatus) === removal && draft.form.block !== removal
  /** The mount that was begun here has been saved meanwhile. With the signature of the draft it is the user's own. */
  function tellMounted({ azSign, groundwireNo }: Wire) {
    const isOwn = !!azSign && azSign === draft.form.entered.azSign
    if (!isOwn && hasEntries()) void alert('提示', `${groundwireNo}已经挂载，您为此填写的内容没有保存。`)
  }

  return {
    readOnly,
    draft,
    stored,
    offered,
    lacksAnswer,
    wire,
    enter,
    load,
    checkRemoval,
    /**
     * Reads a stored record again right before it is sent, because colleagues may have changed it. Returns true when it
     * can be sent; if not, the user has been told why.
     */
    async refresh() {
      if (!item.id) return true
      // where the user has chosen another device for it, the stored record still names the former one
      const { device } = draft.form
      const now = await (device ? recordOf(device) : storedRecord())
      // a lost answer ends this save only: the user can tap again
      lacksAnswer.value = false
      if (!now) return undefined
      if (stageOf(now) !== stageOf(stored.value)) {
        return void alert('提示', '该记录已进入下一步，您的修改没有保存。')
      }
      // `opType` stays, as `checkRemoval` may have set it
      const { opType } = stored.value
      stored.value = { ...stored.value, ...now, mountStatus: String(now.mountStatus ?? ''), opType }
      takeReportedTime()
      return true
    },
    cycles: () => cycles[wire.value.groundwireNo ?? ''],
    /** The lines of the task sheet. */
    lines() {
      const { rwdLineIds, rwdLineNames } = offered.value.workTaskListGroundwire ?? {}
      const names = rwdLineNames?.split(',') ?? []
      const lines = asList(rwdLineIds?.split(',')).map((lineId, at) => ({ lineId, lineName: names[at] }))
      return lines.filter(line => line.lineId)
    },
    /** The user has chosen a device: its record is shown, and what was entered for another one goes. */
    async useDevice(chosen: Wire) {
      const device = deviceOf({ ...wire.value, ...chosen })
      const record = await recordOf(device)
      if (!record) return
      const { groundwireNo: former } = wire.value
      // what was entered before any device was chosen is for this one
      if (former && former !== chosen.groundwireNo) {
        // a wrong tap would cost the user his photo and his signature
        if (hasEntries() && !(await confirm('提示', `更换后，为${former}填写的内容将清除，是否继续？`))) return
        forgetEntries()
      }
      enterInto(draft.form, { device })
      show(record)
    },
    /** Sends the packet that the device should have sent: 1 for its mount, 0 for its removal. */
    async sendPacket(mountStatus: 0 | 1) {
      const { time } = blocks[mountStatus ? mount : removal]
      // the device may have reported since the form was opened: a second packet would replace its time
      if ((await loading(load)) === false || lacksAnswer.value) return
      if (stored.value[time]) return toast('设备已上报，无需补发', 'bottom')
      const answer = await askAboutDevice(() =>
        simulateSendGpsPacket({ jdxCode: wire.value.groundwireNo, mountStatus }),
      )
      if (!ok(answer, '0')) {
        if (answer?.t) show(answer.t)
        return
      }
      // the server now has the packet's time, which replaces one that the user had entered
      forgetTime(time)
      await loading(load)
    },
  }
}
