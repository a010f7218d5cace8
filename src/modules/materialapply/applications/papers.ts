import { context } from '@/core/context'
import { asList } from '@/core/locals'
import { spokenTime } from '@/kit/dates/format'
import type { RowLook, Search } from '@/kit/list/listTable'
import { serverPage, whileFull } from '@/kit/list/serverPage'

/** An item on an application, as the server has given it; it goes back whole. */
export interface Line {
  materialName?: string
  specification?: string
  /** The number of its label. */
  mdName?: string
  /** The label that was scanned: the item's own, or its cargo space's. */
  cId?: string
  /** The binding of label and item, under whichever name. */
  mcId?: string
  mcid?: string
  mcrId?: string
  materialTypeObject?: { deptIds?: string }
  /** How many of its sub-materials are scrapped. */
  subZwzamount?: string | number
  indexNum?: number
  remark?: string
}
export function withBothIds<L extends Line>(line: L): L {
  const id = line.mcId ?? line.mcid
  return { ...line, mcId: id, mcid: line.mcid ?? id }
}

/** An application for repair, inspection or scrap. Those of scrap spell their number and status with a capital. */
export interface Paper {
  id: string
  mcode?: string
  mCode?: string
  applicant?: string
  applicantName?: string
  applyTimeStr?: string
  sstatus?: string
  sStatus?: string
  sStatusStr?: string
  /** The last decision, and "02" when the approval has ended. */
  sResult?: string
  sFlag?: string
  sflag?: string
  /** What its state is called. */
  rootName?: string
  remark?: string
  materialWxInfoList?: Line[]
  materialBfInfoList?: Line[]
}
export const numberOf = (paper: Paper) => paper.mcode ?? paper.mCode
export const results = [
  { value: '01', label: '同意' },
  { value: '02', label: '不同意' },
]
/** Only scrap is known to name its state; of the others, the last decision says most. */
const stateOf = ({ rootName, sResult }: Paper) =>
  rootName || (results.find(one => one.value === sResult)?.label ?? sResult)
/** What an application is about: its items, its reason, or else who asks for what. */
export function subjectOf(
  { applicantName = '', remark }: Pick<Paper, 'applicantName' | 'remark'>,
  what: string,
  lines?: Line[],
) {
  const [first, ...more] = asList(lines)
  if (first?.materialName) return first.materialName + (more.length ? ` 等${more.length + 1}件` : '')
  return remark || (applicantName && `${applicantName}的`) + what
}
export const paperLook =
  (what: string) =>
  (paper: Paper): RowLook => {
    const title = subjectOf(paper, what, paper.materialWxInfoList ?? paper.materialBfInfoList)
    return {
      title,
      right: stateOf(paper),
      // one that has ended may have been turned down, so it is not green
      tone: paper.sFlag === '01' ? 'warn' : undefined,
      lines: [
        [paper.applicantName, spokenTime(paper.applyTimeStr)].filter(Boolean).join(' · '),
        paper.remark !== title && paper.remark && `备注：${paper.remark}`,
        numberOf(paper),
      ],
    }
  }
export const paperFacts = (paper: Paper) =>
  [
    ['申请单号', numberOf(paper)],
    ['申请人', paper.applicantName],
    ['申请时间', paper.applyTimeStr],
    ['状态', stateOf(paper)],
    ['备注', paper.remark],
  ] as const

export const isStorekeeper = () => context.user.roleEname === 'ckadmin'
export const listed = (name: string, params?: Record<string, string | undefined>, timeout = 10_000) =>
  ({ method: 'get', url: `/Material/${name}`, params, timeout }) as const
/** The server may take long over a save, and one that is cut off leaves the user in doubt. */
export const saving = (name: string, json: object) =>
  ({ method: 'post', url: `/Material/${name}`, json, timeout: 60_000 }) as const
/** A list of scrap: it comes in pages, and a refusal stands in the list without an alert. */
export const scrapPage = (pageNo: number, name: string, size: number) =>
  serverPage<Paper>(pageNo, {
    ...listed(name, { applicant: context.user.id }, 5000),
    success: '0',
    none: '1',
    paging: whileFull(size, { names: ['currentPage', 'pageNum'] }),
  })

/** A search among the rows that are there: in some members as it is typed, in others in any case. */
export const searchIn = <R>(exact: (keyof R)[], anyCase: (keyof R)[], also?: (row: R, text: string) => boolean) =>
  ({
    placeholder: '搜索',
    finds: (row, text) =>
      exact.some(key => String(row[key] ?? '').includes(text)) ||
      anyCase.some(key =>
        String(row[key] ?? '')
          .toLowerCase()
          .includes(text.toLowerCase()),
      ) ||
      !!also?.(row, text),
  }) satisfies Search<R>
/** For tabs that are searched in different members. */
export const searchByTab = <R>(searches: Record<string, Search<R>>): Search<R> => ({
  placeholder: '搜索',
  finds: (row, text, tab) => searches[tab].finds!(row, text, tab),
})
