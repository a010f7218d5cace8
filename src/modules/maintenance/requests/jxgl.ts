import { context } from '@/core/context'
import { busy, toast } from '@/core/feedback'
import { type Answer, ok } from '@/core/http'
import { back } from '@/core/screens'
import type { Signing } from '@/kit/signature/signing'
import { replaceSign, saveSign } from '../assumed'
import type { Business } from '../correction'
import { type SignRequest, type TicketMess, ticketSigns } from './signRequest'

export interface JxglParams {
  item: SignRequest | TicketMess
  signType?: '2'
}

/** The picture goes straight to its record; the screen below loads that again. */
const storing = (send: (base64Str: string) => Promise<Answer>): Pick<Signing, 'store' | 'answer'> => ({
  answer: back,
  async store(base64Str) {
    const answer = await busy('签名提交中,请稍候...', 60_000, () => send(base64Str))
    if (!ok(answer, '0')) return void toast(answer.flag || '保存签名失败!', 'bottom')
    toast('保存签名成功!', 'bottom')
    return base64Str
  },
})

const captionOf = (item: JxglParams['item']) =>
  'ticketId' in item
    ? [item.ticketCode, item.lineName, ticketSigns.find(one => one.signPersonType === item.signPersonType)?.content]
    : [item.label, item.content]

/** Where sheets, their cards and work tickets are signed. */
export const JxglCtrl = ({ item, signType }: JxglParams): Signing => ({
  title: '签名',
  caption: captionOf(item).filter(Boolean).join(' '),
  ...storing(base64Str => saveSign({ ...item, signType, userId: context.user.id, base64Str })),
})

/** Takes a new signature in place of a stored one. */
export const updateSignCtrl = ({ item }: { item: Business }): Signing => ({
  title: '修改签名',
  ...storing(base64Str => replaceSign({ ...item, userId: context.user.id, base64Str })),
})
