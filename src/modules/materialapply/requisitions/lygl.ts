import { context } from '@/core/context'
import { confirm, loading, toast } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { goto } from '@/core/screens'
import { markMessage } from '@/domain/material/answers'
import { scanPerson } from '@/domain/material/person'
import { findMaterialByrId } from '@/domain/material/requisitions'
import { type Actions, listScreen, type ListScreen } from '@/kit/list'
import { dzStatus, sResult, toneOf } from './assumed'
import { editable, type Listed, writtenPage } from './requests'

const kinds = {
  plain: { title: '领用管理', apply: () => goto('lysq', { type: '0' }) },
  work: { title: '工作票领用', apply: () => goto('lyWorkSq') },
  urgent: { title: '应急调度', apply: () => goto('lyUrgentSq') },
}

/** How the details of a requisition are opened. */
const [toRead, toDecide] = ['0', '1'] as const

const finds = ({ applicationUnit, ...row }: Listed, text: string) =>
  [row.materialCode, applicationUnit?.name].some(member => member?.toLowerCase().includes(text.toLowerCase())) ||
  [row.applicantName, row.sResultRemark, row.currentStatusStr].some(member => member?.includes(text))

/** Opens the form in which a requisition was written. */
async function updateT(item: Listed) {
  if (item.urgentId) return goto('lyUrgentSq', { item: { id: item.urgentId, editFlag: '1', lyData: item } })
  const lines = await loading(() => findMaterialByrId(item.id))
  if (!lines?.length) return
  const materialLists = editable(lines)
  if (item.dzStatus === dzStatus.work) goto('lyWorkSq', { item: { id: item.id, lyData: item }, materialLists })
  else goto('lysq', { item, type: '1', materialLists })
}

/** The requisitions of the first generation that the user has written or decides: all, or `only` those of one kind. */
export function lyglCtrl({ messageId, only }: { messageId?: string; only?: 'work' | 'urgent' } = {}) {
  const { id: me, empName } = context.user
  const { title, apply } = kinds[only ?? 'plain']
  markMessage(messageId, 50_000)

  /** The user scans the code of somebody who is to sign for the material in his place. */
  async function chooseSigner(row: Listed) {
    const person = await scanPerson('/user/validateQrCode', { unreadable: () => screen.pull() })
    if (!person) return
    const lines = [`申请单号：${row.materialCode ?? '未知'}`, `流转对象：${person.empName ?? '未知'}`]
    return (await confirm('请确认', lines.join('\n'))) && person.id
  }
  async function wtLeader(row: Listed, signer: string) {
    const params = { id: row.id, wtLeader: signer }
    // sent twice, this request does no harm: it names the same person both times
    const request = { method: 'post', url: '/Material/updateWtLeader', params, timeout: 5000 } as const
    const answer = await loading(() => http(request))
    toast(answer.flag || (ok(answer, '0') ? '操作成功' : '操作失败'), 'bottom')
    return true
  }
  function actions(item: Listed): Actions {
    const isOwn = item.applicant ? item.applicant === me : item.applicantName === empName
    const isPassed = !!item.provideStatus
    const isReturned = item.sResult === sResult.returned
    const waitsForUser = !isOwn && !isPassed && !isReturned
    return [
      isOwn && !isPassed && { label: '修改', run: () => updateT(item) },
      isOwn &&
        !isReturned && {
          label: '委托签收',
          confirm: () => chooseSigner(item),
          run: (signer: string) => wtLeader(item, signer),
          after: 'reload',
        },
      isPassed && { label: '出库详情', run: () => goto('lyCkDetail', { item: item.id }) },
      waitsForUser && { label: '审核', look: 'main', run: () => goto('lyDetail', { item, type: toDecide }) },
    ]
  }

  const screen: ListScreen<Listed> = listScreen<Listed>({
    title,
    pages: ({ pageNo }) => writtenPage(pageNo),
    key: row => String(row.id).trim(),
    // who is to sign in the applicant's place can be named before and after the decision, while he scans his code
    standing: row => [row.id, row.materialCode, row.sResult === sResult.returned],
    shows: row => !only || !row.dzStatus || row.dzStatus === dzStatus[only],
    search: { placeholder: '单号、单位、申请人、状态', finds },
    row: row => ({
      title: row.rootName || `${row.applicantName ?? ''}的领用申请`,
      right: row.currentStatusStr,
      tone: toneOf(row),
      lines: [
        [row.applicantName, row.applicationUnit?.name].filter(Boolean).join(' · '),
        row.sResultRemark && `审核意见：${row.sResultRemark}`,
        row.materialCode,
      ],
    }),
    open: item => goto('lyDetail', { item, type: toRead }),
    actions,
    buttons: () => [{ label: '新建申请', icon: 'plus', look: 'main', run: apply }],
  })
  return screen
}
