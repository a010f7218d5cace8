import { context } from '@/core/context'
import { alert, busy, toast } from '@/core/feedback'
import { http, tellFailed } from '@/core/http'
import { goHome } from '@/core/screens'
import { judgeSave, markMessage, materialPage } from '@/domain/material/answers'
import { type Action, type Actions, listScreen, type ListScreen } from '@/kit/list'
import { isStorekeeper } from '../applications/papers'
import { listRequest, saveRequest } from '../applications/requests'
import { searchByTab, searchIn } from '../applications/searches'

/** An item that is to leave the store for its inspection, or has. */
interface Outgoing {
  id: string
  mCode?: string
  dName?: string
  materialName?: string
  brand?: string
  specification?: string
  operName?: string
  /** It goes out in a ticked batch. */
  isCheck?: boolean
}

const waitingLines = () => listRequest('getJcdckList')
/**
 * Tells the server that items leave the store for their inspection. Returns true also after a failure, so that the list
 * is loaded again.
 */
async function saveJcck(lines: Outgoing[]) {
  try {
    const json = { materialCodeRelationList: lines.map(line => ({ ...line, opUser: context.user.id })) }
    const answer = await busy('保存中 请稍后...', () => http({ ...saveRequest('saveJcck', json), quiet: true }))
    if (judgeSave(answer, { success: '0' }) === 'saved') toast('出库成功！', 'middle')
  } catch (failure) {
    tellFailed(failure)
  }
  return true
}
const sendOut = (label: string, question: string, lines: Outgoing[]): Action => ({
  label,
  look: 'main',
  confirm: ['提示', question],
  run: () => saveJcck(lines),
  after: 'reload',
})
const sendTicked = (chosen: Outgoing[]) =>
  sendOut(
    '批量出库',
    `已勾选${chosen.length}个物资，确认批量检测出库？`,
    chosen.map(line => ({ ...line, isCheck: true })),
  )
const searchWith = (member: keyof Outgoing) =>
  searchIn<Outgoing>({ anyCase: ['mCode', 'dName', 'materialName', member, 'specification'] })

export function jcckCtrl({ messageId }: { messageId?: string }) {
  markMessage(messageId)
  const screen: ListScreen<Outgoing> = listScreen<Outgoing>({
    title: '检测出库',
    get empty() {
      return screen.tab === 'dck' ? '检测申请通过后，物资会出现在这里' : '送去检测的物资会出现在这里'
    },
    tabs: {
      swipes: true,
      items: [
        { code: 'dck', label: '待出库' },
        { code: 'yck', label: '已出库' },
      ],
    },
    pages: ({ pageNo, tab }) => materialPage(pageNo, tab === 'dck' ? waitingLines() : listRequest('getJcYckList')),
    search: searchByTab({ dck: searchWith('brand'), yck: searchWith('operName') }),
    row: line => ({
      title: line.materialName,
      right: line.operName,
      lines: [[line.specification, line.dName].filter(Boolean).join(' · '), line.mCode],
    }),
    actions: (line, tab) => [tab === 'dck' && sendOut('出库', '确认检测出库？', [line])],
    ticks: {
      key: line => line.id,
      hiddenToo: true, // a search does not untick what it hides
      offered: (_line, tab) => tab === 'dck',
      withoutAll: !isStorekeeper(), // only a storekeeper can tick all at once
      untickAll: '取消全选',
      actions: (chosen, tab): Actions => [tab === 'dck' && screen.list.rows.length > 0 && sendTicked(chosen)],
      none: () => alert('温馨提示', '请先勾选需要出库的物资!'),
    },
    back: goHome,
  })
  return screen
}
