import { account, context } from '@/core/context'
import { alert, busy, closeSheets, confirm, loading, once, openPopup, pick, showToastTop } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { keepFile, type Outgoing, takeBack, waitingFor } from '@/core/outbox'
import { checkPosition, getPosition, noPositionText, type Position } from '@/core/position'
import { whetherShown } from '@/core/screens'
import { watermark } from '@/core/watermark'
import { whyPhotosWait } from '@/domain/visit/requests'
import { keepEntered } from '@/kit/saving'
import { onPhone, photoList, sendCovered } from '@/kit/photos'
import { askedAhead, unrefusedBare } from '@/kit/load'
import { computed, effectScope, onScopeDispose, reactive, shallowRef, toRefs, watch } from 'vue'
import type { ChannelItem } from './channel'

/** The server's word (杆塔校验) for the check of a recorded position. */
const kind = 'gtjy'
/** Tells the server that the position is a channel's, not a tower's. */
const towerType = 2
export const signPointOwner = ({ id }: Pick<ChannelItem, 'id'>) => `${kind}-${id}`
export const isSignPoint = ({ owner }: Outgoing) => owner.startsWith(kind)

interface SignTower {
  towerId: string
  towerNo: string
}

/** For the list of channels: returns what opens the sheet of one. */
export function signPointSheet() {
  const isShown = whetherShown()
  function begin(channel: ChannelItem) {
    const scope = effectScope(true)
    return { channel, sheet: scope.run(() => signPoint(channel, end))!, scope }
  }
  const begun = shallowRef<ReturnType<typeof begin>>()
  function end() {
    if (!begun.value) return
    begun.value.scope.stop()
    begun.value = undefined
    if (isShown()) closeSheets()
  }
  onScopeDispose(end)
  // a message that he has read closes his sheet: back here he goes on with it
  watch(
    () => isShown() && begun.value,
    async now => {
      if (!now) return
      const { channel, sheet } = now
      await openPopup(() => import('./SignPointSheet.vue'), { channel, sheet })
      if (isShown() && begun.value === now) end()
    },
  )
  return (channel: ChannelItem) => void (begun.value = begin(channel))
}

/** Corrects the place where a channel is checked in: the user takes a photo there, and chooses the nearest tower. */
export function signPoint(channel: ChannelItem, close: () => void) {
  let address = ''
  const photos = photoList({
    single: true,
    camera: 'options',
    mark: () => ({ ...watermark(address), flagTopRightText: `${context.user.empName}(通道校验)` }),
    to: onPhone(),
  })
  const state = reactive({
    gtid: channel.siginTower ?? '',
    signinTowerNo: channel.siginTowerNo || '请选择...',
    photo: computed(() => photos.photos.at(0)),
    /** Where the photo was taken. */
    position: undefined as Position | undefined,
  })
  const { photo: _, ...entered } = toRefs(state)
  keepEntered(entered, { name: signPointOwner(channel), photos })
  const params = { channelId: channel.id }
  const towersOfChannel = askedAhead(async () =>
    asList(await unrefusedBare<SignTower[]>({ method: 'get', url: '/xunshi/getSigninTowerForTongdao', params })),
  )
  const owner = account()
  // where his session has ended, it was not he who closed the sheet
  onScopeDispose(() => owner === account() && void photos.discard())

  async function selectTower() {
    const tower = await pick('签到杆塔', await loading(towersOfChannel), ({ towerNo }) => towerNo)
    if (tower) Object.assign(state, { gtid: tower.towerId, signinTowerNo: tower.towerNo })
  }
  const paizhao = once(async () => {
    const position = await busy('正在定位...', () => getPosition({ exact: true }))
    if (!checkPosition(position.lontitude)) return alert('通道校验', noPositionText)
    address = position.addr ?? ''
    if (await photos.take()) state.position = position
  })

  const submit = once(async () => {
    const { photo, position, gtid } = state
    if (!photo || !position) return alert('通道校验', '请拍摄照片？')
    if (!gtid) return alert('通道校验', '请选择签到杆塔？')
    const at = { longitudeBaidu: position.lontitude, latitudeBaidu: position.latitude }
    const towerDistance = await busy('请稍候...', () =>
      httpBare<number>({ method: 'get', url: '/bas/getDistance', params: { id: channel.id, ...at, towerType } }),
    )
    if (Number.isNaN(Number.parseFloat(String(towerDistance)))) return alert('通道校验', '未获取到距离，请稍后再试')
    if (!(await confirm('通道校验', `此次定位的坐标与原坐标相距${towerDistance}米，确认提交？`))) return
    // the photo of an earlier correction may still wait: it must not arrive after this one
    for (const { file } of waitingFor(signPointOwner(channel))) await takeBack(file)
    // the outbox has the photo from here on: when the sheet closes, `discard` must not delete it
    photos.clear()
    const recordId = signPointOwner(channel)
    keepFile({
      file: photo.file,
      url: '/image/uploadImageForNewURL',
      accepted: 'unrefused',
      owner: recordId,
      fields: {
        id: channel.id,
        updateById: context.user.id,
        jdgps: position.lontitude,
        wdgps: position.latitude,
        gtid,
        towerDistance,
        towerType,
        type: kind,
        fileName: photo.file.split('/').pop(),
      },
    })
    const waiting = await sendCovered(recordId, '请稍候...')
    close()
    if (waiting) await alert('图片上传', whyPhotosWait(recordId))
    else showToastTop('通道校验成功')
  })
  return { state, selectTower, paizhao, submit }
}
export type SignPoint = ReturnType<typeof signPoint>
