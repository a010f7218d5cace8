/**
 * An amount after a lost answer, as "68（提交前38）": the keeper is asked whether her save has arrived, and tells by the
 * difference. `now` is undefined until the store was asked again.
 */
export const sinceSent = (before?: number | string, now?: number | string) =>
  now === undefined || Number(now) === Number(before) ? before : `${now}（提交前${before}）`
