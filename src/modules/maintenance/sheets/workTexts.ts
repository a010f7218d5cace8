/*
 * Maps the `pageType` of an unfinished record to a label and, where there is a screen for it, to
 * the function that opens it. `open` gets the whole work text and passes on only what its screen
 * takes: an id, an `rwdId` or the text itself. The entries made from `kinds` are spread in last,
 * so on an equal code they replace those written out above them.
 */
import { loading } from '@/core/feedback'
import { ok } from '@/core/http'
import { goto, gotoDetail, gotoNamed } from '@/core/screens'
import { orNothing } from '@/kit/load'
import type { ControlCard } from '../cards/requests'
import { kinds } from '../records/kinds'
import type { WorkText } from '../sheet'
import { askUser } from './requests'

async function openCard({ id, rwdId, ticketManagerId, groupLederId, technicianUser }: WorkText) {
  const answer = await orNothing(loading(() => askUser<ControlCard>('/User/getZykzkListMessage', { rwdId, id })))
  // what the work text says of the card is enough for its screen
  const card = { id, rwdId, ticketManagerId, groupLederId, technicianUser }
  // A refused answer, or one without `t`, falls through to `card`, so the screen opens either way.
  gotoDetail('zykzkDetails', (ok(answer, '0') && answer?.t) || card)
}

/** The kinds of unfinished record, by `pageType`. Those that open nothing have no screen on the phone. */
export const textKinds: Record<string, { name: string; open?: (text: WorkText) => unknown } | undefined> = {
  '01': { name: '作业控制卡', open: openCard },
  '02': { name: '安全交底', open: ({ id }) => gotoDetail('aqjdRecordDetail', { id }) },
  '03': { name: '安全交底（未填写）', open: ({ rwdId }) => gotoDetail('aqjdRecordAdd', rwdId) },
  '04': { name: '线路识别卡', open: text => gotoDetail('xlsbkDetail', text) },
  '05': { name: '线路识别卡（未填写）', open: ({ rwdId }) => gotoDetail('xlsbkAdd', rwdId) },
  '06': {
    name: '智能保安线',
    // The text itself names the screen in `form`, so two texts of this kind can open different
    // ones.
    open: ({ id, rwdId, form = '' }) => gotoNamed(form, { item: { id, rwdId, gpsType: '4' } }),
  },
  '07': { name: '走线检查异常记录' },
  '12': { name: '绝缘子清扫记录' },
  '13': { name: '零值检测记录' },
  '14': { name: '盐密取样记录' },
  '15': { name: 'PRTV喷涂记录' },
  ...Object.fromEntries(
    Object.values(kinds).map(({ pageType, title, signedOn }) => [
      pageType,
      { name: title, open: ({ id }: WorkText) => goto(signedOn, { item: { id } }) },
    ]),
  ),
}
