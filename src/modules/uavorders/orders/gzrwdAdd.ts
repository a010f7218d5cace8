import { alert, busy, confirm, once } from '@/core/feedback'
import { type Answer, ok, refusedInWords } from '@/core/http'
import { returnTo } from '@/core/screens'
import { uriText } from '@/domain/danger/dangerRecord'
import { carries, makeOnce, type Sent } from '@/kit/draft/makeOnce'
import { recordDraft } from '@/kit/draft/recordDraft'
import { type Check, passes } from '@/kit/form/checks'
import { textOf } from '@/kit/form/fields'
import { editions, type OfEdition, onCloud, type OrderForm, say } from './order'
import { emptyOrder, orderSections } from './orderFields'
import { orderRequests } from './requests'

const paramsOf = (form: OrderForm) => ({
  ticketStation: form.ticketStation,
  ticketStationName: uriText(form.ticketStationName),
  planStartDate: uriText(form.planStartDate),
  planEndDate: uriText(form.planEndDate),
  workLeader: form.workLeader,
  workLeaderName: uriText(form.workLeaderName),
  ticketTeam: form.ticketTeam,
  ticketTeamName: uriText(form.ticketTeamName),
  location: form.location,
  ticketMembers: form.ticketMembers,
  model: form.model,
  modelName: uriText(form.modelName),
  lineId: form.lineId,
  workContent: form.workContent,
  fxxjAqcs: form.fxxjAqcs,
  securityPolicy: form.securityPolicy,
  otherSecurity: form.otherSecurity,
  ticketMembersNum: form.ticketMembers.split(',').length,
  workArrangementId: '1',
  status: '01',
})

/** A new order, which goes into review. */
export function gzrwdAddCtrl(params: OfEdition) {
  const { add, list } = editions[params.edition]
  const server = orderRequests(params)
  const sections = orderSections(server)
  const draft = recordDraft<OrderForm & { sent?: Sent }>({ name: add, fresh: emptyOrder })

  /** Looks among those that wait for review for the order whose answer got lost. */
  async function find(sent: Sent, pageNo = 1): Promise<Answer | undefined> {
    const page = await server.list('01', pageNo)
    if ('refused' in page) return
    if (page.rows.some(order => carries(order, sent.fields, 'lineId', 'workLeader', 'planStartDate', 'workContent'))) {
      return { status: '1', t: null }
    }
    return page.more ? find(sent, pageNo + 1) : undefined
  }

  const submit = once(async () => {
    const { form } = draft
    // blanks count as content here
    const gaps = sections.flatMap(({ fields }) =>
      fields.map(({ key, missing }): Check => [!textOf(form[key]), missing!]),
    )
    if (!passes(gaps, say) || !(await confirm('温馨提示', '确定提交吗?'))) return
    const fields = paramsOf(form)
    const earlier = form.sent?.fields
    let made = false
    const make = () => ((made = true), server.save(fields))
    const answer = await busy('保存中！', Infinity, () => makeOnce(form, fields, make, find))
    // the order that was found is not the one in the form
    if (earlier && !made && !carries(earlier, fields, ...Object.keys(fields)))
      return void alert('温馨提示', '上次提交的任务单已经保存，不含之后的修改。再次提交将另建一张任务单。')
    if (onCloud(params) ? refusedInWords(answer) : !ok(answer, '1'))
      return void alert('温馨提示', '保存失败，请重新提交！')
    draft.renew()
    returnTo(list)
  })
  return { draft, sections, submit }
}
