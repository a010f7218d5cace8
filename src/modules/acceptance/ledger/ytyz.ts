import { reactive, shallowRef } from 'vue'
import { context } from '@/core/context'
import { fetchThenOpen, localCopy } from '@/core/downloads'
import { notice } from '@/core/feedback'
import { http } from '@/core/http'
import { loadOnce } from '@/kit/load'
import { type AssumedLedgerRow, ledgerFacts } from './assumed'

export interface LedgerParams {
  lineId: string
  towerId: string
  /** Its line and number, for the title. */
  name?: string
}

/** The groups of the ledger, each with its sections and the requests for them. */
const ledger: [group: string, sections: [title: string, url: string][]][] = [
  ['基础工程', [['基础', '/basCTowerwh/findOlvuBasicEngineering']]],
  ['接地工程', [['接地装置', '/basCTowerwh/findjdlist']]],
  ['杆塔工程', [['杆塔', '/basCTowerwh/findgtlistbyid']]],
  [
    '架线工程',
    [
      ['导线', '/basCTowerwh/finddx'],
      ['地线', '/basCTowerwh/finddxx'],
      ['光缆', '/basCTowerwh/findgl'],
    ],
  ],
  [
    '线路通道',
    [
      ['交叉跨越', '/basCTowerwh/findjcky'],
      ['房屋拆迁', '/basCTowerwh/findfwcq'],
      ['树木砍伐', '/basCTowerwh/findsmkf'],
    ],
  ],
  [
    '金具及防护设施',
    [
      ['防振锤', '/basCTowerwh/findfzc'],
      ['绝缘子', '/basCTowerwh/findjyz'],
      ['间隔棒', '/basCTowerwh/findjgb'],
      ['防护设施', '/basCTowerwh/findfhssList'],
    ],
  ],
]

/** What was built at one tower of a new line. Each section comes, and fails, by itself. */
export function ytyzCtrl({ lineId, towerId, name }: LedgerParams) {
  function section([title, url]: [string, string]) {
    const rows = shallowRef<AssumedLedgerRow[]>([])
    const state = loadOnce(async () => {
      const { t } = await http<AssumedLedgerRow | AssumedLedgerRow[]>({
        method: 'get',
        url,
        params: { lineId, towerId },
      })
      rows.value = t ? [t].flat() : []
    })
    return { title, rows, state }
  }
  const groups = reactive(
    ledger.map(([title, sections], at) => ({ title, folded: at > 0, sections: sections.map(section) })),
  )
  return { title: name ? `${name} 台账` : '杆塔台账', groups }
}

/** The expected members come first, then all others under the server's own names. */
export function factsOf(row: AssumedLedgerRow) {
  const expected = ledgerFacts.filter(([member]) => row[member]).map(([member, label]) => [label, row[member]] as const)
  const isOther = (member: string) => !ledgerFacts.some(([key]) => key === member) && !/^(id|file.*)$|Id$/.test(member)
  const others = Object.entries(row).filter(([member, value]) => isOther(member) && typeof value !== 'object')
  return [...expected, ...others]
}

/** Opens a row's drawing; it is fetched once. */
export async function help({ filePath, fileName }: AssumedLedgerRow) {
  if (!filePath) return notice('无图纸文件')
  const fetching = () => localCopy(context.serverStaticUrl + filePath, 'Download', fileName || undefined)
  await fetchThenOpen(fetching, 'application/pdf', () => notice('打开失败'), 500)
}
