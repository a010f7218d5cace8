import { account, context } from '@/core/context'
import { confirm } from '@/core/feedback'
import { storedList } from '@/core/locals'
import { onShown, whetherShown } from '@/core/screens'
import { nameOfTower } from '@/domain/towers/records'
import { detectionKinds, type KindCode, type TowerPrefill } from './kinds'

/** A detection that the equipment has not passed, and of which its user has not said yet what becomes of it. */
export interface Failed {
  record: TowerPrefill & { id?: string }
  /** A stored record has been corrected: its problem may be in the library already. */
  corrected: boolean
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
export const failedKey = (code: KindCode) => `failedDetections_${account()}_${code}` as const

/**
 * For a list of detections or of their tasks: whoever has closed the form without an answer, mostly as the phone ended the
 * client, is led back to it. The form of that kind then shows the failed one, and asks what becomes of it.
 */
export function remindsOfFailed(codes = Object.keys(detectionKinds) as KindCode[]) {
  const inFront = whetherShown()
  async function remind() {
    const asked = context.askedAboutFailed ?? []
    for (const code of codes) {
      const failed = storedList(failedKey(code)).find(({ record: { id = '' } }) => !asked.includes(id))
      if (!failed || !inFront()) continue
      const { record } = failed
      context.askedAboutFailed = [...asked, record.id ?? '']
      const text = `${nameOfTower(record)}的${detectionKinds[code].name}不合格，还没有选择如何处理。`
      if (!(await confirm('提示', text, { ok: '去处理', cancel: '稍后处理' })) || !inFront()) return
      const { voltageGrade, lineId, lineName, towerId, towerNo } = record
      context.failedToSettle = { code, record }
      try {
        await detectionKinds[code].start({ voltageGrade, lineId, lineName, towerId, towerNo })
      } finally {
        // without signal the form of a crossing does not open
        if (inFront()) context.failedToSettle = undefined
      }
      return
    }
  }
  onShown(remind)
  void remind()
}
