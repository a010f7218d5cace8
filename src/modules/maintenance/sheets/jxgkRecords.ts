import { shallowRef } from 'vue'
import { context } from '@/core/context'
import { loading } from '@/core/feedback'
import { ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto, gotoDetail, onShown } from '@/core/screens'
import { loadOnce } from '@/kit/load'
import { kinds } from '../records/kinds'
import { getGzrwdDetail, hasEnded, type Sheet, type WorkText } from '../sheet'
import { countOf, getWwcZywb } from './requests'

/** The way to each kind of record that a crew keeps during the work of a sheet. */
export function jxgkRecordsCtrl({ item: rwdId }: { item: string }) {
  const sheet = shallowRef<Sheet>()
  const state = loadOnce(async () => {
    sheet.value = await getGzrwdDetail(rwdId)
    return !!sheet.value
  })
  /** Whether the sheet has ended, so that its records can only be read. Waits until the sheet is loaded. */
  async function ended() {
    if (!state.ready) await loading(state.again)
    return hasEnded(sheet.value)
  }
  const wires = { userId: context.user.id, rwdId }

  // the tiles begin new records; this list opens those that are not finished
  const texts = shallowRef<WorkText[]>([])
  const textsState = loadOnce(async () => {
    const answer = await getWwcZywb(rwdId)
    if (ok(answer, '0')) texts.value = asList(answer.t)
  })
  onShown(() => void textsState.again())

  const tiles = [
    { label: '新增安全交底', icon: 'volume-o', open: () => gotoDetail('aqjdRecordAdd', rwdId) },
    { label: '新增识别卡', icon: 'eye-o', open: () => gotoDetail('xlsbkAdd', rwdId) },
    {
      label: '作业控制卡',
      icon: 'todo-list-o',
      open: async () => gotoDetail((await ended()) ? 'zykzkEnd' : 'zykzk', sheet.value ?? rwdId),
    },
    { label: '接地线', icon: 'link-o', open: () => gotoDetail('workJdxList', { ...wires, gpsType: '3' }) },
    {
      label: '智能保安线',
      icon: 'shield-o',
      async open() {
        // 0: an ended sheet gets no new security lines
        const notAddFlag = (await ended()) ? 0 : undefined
        gotoDetail('workJdxList', { ...wires, gpsType: '4', notAddFlag })
      },
    },
    { label: '防雷安装记录', icon: 'orders-o', open: () => gotoDetail('workLightningList', { rwdId }) },
    ...Object.values(kinds).map(({ adds: { state, ...tile } }) => ({
      ...tile,
      open: () => goto(state, { item: { rwdId } }),
    })),
  ]
  const memberCount = () => sheet.value && (countOf(sheet.value.ids) || countOf(sheet.value.names, '；'))
  return { state, sheet, tiles, texts, textsState, memberCount }
}
