import { account, context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { confirm } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { locals, storedList } from '@/core/locals'
import { refusalText } from '@/core/refusals'
import { onShown, stack, whetherShown } from '@/core/screens'
import { nameOfTower } from '@/domain/towers/records'
import { orNothing } from '@/kit/load'
import { detectionKinds, type KindCode, type TowerPrefill } from './kinds'

/** A detection that the equipment has not passed, and of which its user has not said yet what becomes of it. */
export interface Failed {
  record: TowerPrefill & { id?: string }
  /** A stored record has been corrected: its problem may be in the library already. */
  corrected: boolean
  /** Its kind, and when he was last asked, for the home; an older client has kept neither. */
  title?: string
  day?: string
}
declare module '@/core/locals' {
  interface Stored {
    /** Under the account and the kind of detection. */
    [key: `failedDetections_${string}`]: Failed[]
  }
}
declare module '@/core/context' {
  interface Context {
    /** The ids of the failed detections about which a list has asked: it does so once. */
    askedAboutFailed?: string[]
    /** The failed detection that the user is on his way to: the next form of its kind shows that one. */
    failedToSettle?: Pick<Failed, 'record'> & { code: KindCode }
  }
}
const failedKey = (code: KindCode) => `failedDetections_${account()}_${code}` as const
export const failedLeft = (code: KindCode) => storedList(failedKey(code))
/** Remembers these in place of what was known of that record. */
function replaceFailed(code: KindCode, id?: string, ...now: Failed[]) {
  const all = [...failedLeft(code).filter(({ record }) => record.id !== id), ...now]
  try {
    if (all.length) locals.setObject(failedKey(code), all)
    else locals.remove(failedKey(code))
  } catch {
    // the phone's store is full: the question is asked only while the form is open
  }
}
export function rememberFailed(code: KindCode, failed: Failed) {
  const title = `${detectionKinds[code].name}不合格`
  replaceFailed(code, failed.record.id, { ...failed, title, day: getNowDate() })
}
/** Its user has said what becomes of it, or the record is gone. */
export const forgetFailed = (code: KindCode, id?: string) => replaceFailed(code, id)

/**
 * The record as the server has it now, as a colleague may have corrected it; "gone" where he has deleted it. Nothing where the
 * server does not say.
 */
export async function recordNow(code: KindCode, id = '') {
  const request = detectionKinds[code].record(id)
  // a question that comes later than that would meet him at other work
  const answer = await orNothing(http<{ id?: string } | undefined>({ ...request, quiet: true, timeout: 5000 }))
  if (!answer || answer.t?.id) return answer?.t
  // asked for a record that it does not have, a server may answer with a new one, which has no id
  return ok(answer, '0') || /不存在|已删除/.test(refusalText(answer)) ? 'gone' : undefined
}

/** Opens the form of that kind, which shows the failed record, and asks what becomes of it. */
export async function openFailed(code: KindCode, record: Failed['record']) {
  const { voltageGrade, lineId, lineName, towerId, towerNo } = record
  const from = stack.at(-1)?.life
  context.failedToSettle = { code, record }
  try {
    await detectionKinds[code].start({ voltageGrade, lineId, lineName, towerId, towerNo })
  } finally {
    // without signal the form of a crossing does not open
    if (stack.at(-1)?.life === from) context.failedToSettle = undefined
  }
}
/**
 * For a list of detections or of their tasks: whoever has closed the form without an answer, mostly as the phone ended the
 * client, is led back to it. The form of that kind then shows the failed one, and asks what becomes of it.
 */
export function remindsOfFailed(codes = Object.keys(detectionKinds) as KindCode[]) {
  const inFront = whetherShown()
  async function remind() {
    const asked = () => context.askedAboutFailed ?? []
    for (const code of codes) {
      const failed = failedLeft(code).find(({ record: { id = '' } }) => !asked().includes(id))
      if (!failed || !inFront()) continue
      const { record } = failed
      const { id = '' } = record
      if ((await recordNow(code, id)) === 'gone') {
        forgetFailed(code, id)
        continue
      }
      // the list may have been left and shown again while the server was asked
      if (!inFront() || asked().includes(id)) return
      context.askedAboutFailed = [...asked(), id]
      const text = `${nameOfTower(record)}的${detectionKinds[code].name}不合格，还没有选择如何处理。`
      if (!(await confirm('提示', text, { ok: '去处理', cancel: '稍后处理' })) || !inFront()) return
      return openFailed(code, record)
    }
  }
  onShown(remind)
  void remind()
}
