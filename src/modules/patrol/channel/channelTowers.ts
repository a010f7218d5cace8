import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { alert, busy, once, showToastTop } from '@/core/feedback'
import { http, ok, type Request } from '@/core/http'
import { refusedInWords } from '@/core/refusals'
import { asList } from '@/core/locals'
import { keepFile, onAccepted, onRefusedDeleted, sendWaiting, waitingFor } from '@/core/outbox'
import { getPosition, type Position } from '@/core/position'
import { previewsOfScreen } from '@/core/previews'
import { whetherShown } from '@/core/screens'
import { isAddressOf, recordOpened } from '@/core/upload'
import { loadOnce, unrefusedBare } from '@/kit/load'
import { previewOf } from '@/plugins/files'
import { onScopeDispose, ref } from 'vue'
import { goesOnWithRound, photographUnits } from '@/domain/visit/checklist'
import { askDistance } from '@/domain/visit/range'
import { placeFields, userFields } from '@/domain/visit/target'
import { onServer } from '@/kit/record/storedFiles'
import type { ChannelItem } from './channel'

declare module '@/core/context' {
  interface Context {
    /** What is photographed at each tower of a channel. Loaded once while the client runs. */
    paizhaodanyuanList?: DictItem[]
  }
}

export interface ChannelTower {
  id: string
  towerName: string
  /** The tower's record, within that of the channel. The tower's first photo opens it. */
  opid?: string
  videoFiles?: { imageURI: string; preview?: string }[]
}

/** Stands for the id of the channel's record in the request for its towers, as long as there is no record. */
const noRecord = '-trevo'

/** The towers of a channel, with their photos. The same parts are photographed at each tower. */
export function channelTowers(channel: ChannelItem) {
  const towerLists = ref<ChannelTower[]>([])
  const ownerOf = (tower: ChannelTower) => `${channel.opid}/${tower.id}`
  const towersRequest = (): Request => ({
    method: 'post',
    url: '/xunshi/getTowerOpListByTdOpId',
    params: { id: channel.opid || noRecord, channelId: channel.id },
  })
  const loading = loadOnce(async () => {
    const towers = await unrefusedBare<ChannelTower[]>(towersRequest())
    towerLists.value = asList(towers)
    for (const tower of towerLists.value) {
      const stored = asList(tower.videoFiles)
      // a photo that still waits on the phone may have arrived, and only its answer got lost
      const isStored = (file: string) => stored.some(({ imageURI }) => isAddressOf(file, imageURI))
      const waiting = channel.opid ? waitingFor(ownerOf(tower)).filter(({ file }) => !isStored(file)) : []
      tower.videoFiles = [...stored, ...waiting.map(({ file }) => ({ imageURI: file }))]
      for (const photo of tower.videoFiles) photo.preview = await pictureOf(photo.imageURI)
    }
    void goOnWithRound()
  })
  const held = previewsOfScreen()
  const pictureOf = async (address: string) =>
    address.startsWith('file:') ? held(await previewOf(address)) : onServer(address)
  // a photo that waited for the signal may be the tower's first: its answer names the new record
  onScopeDispose(
    onAccepted((entry, answer) => {
      const tower = towerLists.value.find(listed => entry.owner === ownerOf(listed))
      if (tower) tower.opid ||= recordOpened(answer)
    }),
  )
  onScopeDispose(
    onRefusedDeleted(({ file }) => {
      for (const tower of towerLists.value) {
        tower.videoFiles = tower.videoFiles?.filter(({ imageURI }) => imageURI !== file)
      }
    }),
  )

  async function units() {
    if (!context.paizhaodanyuanList?.length) {
      const answer = await http<DictItem[]>({ method: 'post', url: '/xunshi/getPzlistForDwh' })
      const refusal = refusedInWords(answer)
      if (refusal) return void showToastTop(refusal)
      context.paizhaodanyuanList = asList(answer.t)
    }
    return context.paizhaodanyuanList
  }
  const inFront = whetherShown()
  const shoot = once(async (tower: ChannelTower) => {
    const found = await busy('请稍候...', async () => {
      const at = await getPosition()
      // the server refuses when the user is too far away
      const answer = await askDistance(at, { dwhFlag: 1, major: 1, objId: tower.id })
      if (!ok(answer, '0')) return void alert('杆塔拍照', answer.flag || '还未进入签到范围')
      return { at, items: await units() }
    })
    // this may take longer than the overlay lasts: the user may have left the page by then
    if (!found?.items || !inFront()) return
    const { at, items } = found
    if (!items.length) return void showToastTop('没有需要拍照的部位')
    const shots = await photographUnits(tower.towerName, items, at.addr ?? '', { ofChannel: true })
    return { at, shots }
  })
  async function paizhaoQiandao(tower: ChannelTower) {
    if (!channel.opid) return alert('通道看护', '请先对通道签到再进行操作')
    const taken = await shoot(tower)
    if (!taken?.shots.length) return
    // all photos are kept before the first one is shown: none is lost when the page is closed
    for (const { code, filePath } of taken.shots) {
      keepFile({
        file: filePath,
        url: '/xunshi/saveFileForDwh',
        accepted: 'status0',
        owner: ownerOf(tower),
        // the first photo opens the tower's record: the others name it in this field
        recordIn: 'opid',
        listed: towersRequest(),
        fields: fields(tower, code, taken.at),
      })
    }
    for (const { filePath } of taken.shots) {
      const photo = { imageURI: filePath, preview: held(await previewOf(filePath)) }
      tower.videoFiles = [...(tower.videoFiles ?? []), photo]
    }
    await send(tower)
  }
  const goOnWithRound = goesOnWithRound(() => (channel.opid ? towerLists.value : []), paizhaoQiandao, {
    ofChannel: true,
  })
  const fields = (tower: ChannelTower, typeId: string, at: Position) => {
    // this request has no field for the time
    const { time: _, ...place } = placeFields(at)
    return {
      opobjid: tower.id,
      typeId,
      dwhTdopId: channel.opid,
      towerName: tower.towerName,
      ...userFields(),
      ...place,
      altitude: at.altitude ?? '',
      opid: tower.opid ?? '',
    }
  }
  /**
   * Sends the photos of a tower, one after the other: the answer to the first names the tower's new record, to which
   * the others go. A photo that was refused before is left out: the user decides about it in `WaitingFiles`.
   */
  async function send(tower: ChannelTower) {
    const due = waitingFor(ownerOf(tower)).filter(entry => !entry.refused)
    const total = due.length
    let photoNo = 0
    const stop = new AbortController()
    await busy(
      '正在上传图片,请稍等...',
      ({ say }) =>
        sendWaiting(ownerOf(tower), {
          signal: stop.signal,
          step: () => say(`正在上传第${++photoNo}张图片(共${total}张),请稍等...`),
          inOrder: true,
          only: entry => due.includes(entry),
        }),
      () => stop.abort(),
    )
    const unsent = waitingFor(ownerOf(tower)).filter(entry => due.includes(entry))
    if (!unsent.length) return showToastTop('图片上传成功！')
    if (stop.signal.aborted) return
    const reason = unsent.find(entry => entry.reason)?.reason
    await alert('通道看护', reason ?? '网络不稳定，请重新上传!')
  }
  return { towerLists, loading, ownerOf, paizhaoQiandao }
}
