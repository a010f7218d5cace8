import { context } from '@/core/context'
import type { RowLook, Search } from '@/kit/list/listTable'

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
  /** What its state is called. */
  rootName?: string
  remark?: string
  materialWxInfoList?: Line[]
  materialBfInfoList?: Line[]
}
export const numberOf = (paper: Paper) => paper.mcode ?? paper.mCode
export const paperLook = (paper: Paper): RowLook => ({
  title: numberOf(paper),
  right: paper.rootName,
  tone: paper.sFlag === '02' ? 'good' : 'warn',
  lines: [
    [paper.applicantName, paper.applyTimeStr].filter(Boolean).join(' · '),
    paper.remark && `备注：${paper.remark}`,
  ],
})
export const paperFacts = (paper: Paper) =>
  [
    ['申请单号', numberOf(paper)],
    ['申请人', paper.applicantName],
    ['申请时间', paper.applyTimeStr],
    ['状态', paper.rootName],
    ['备注', paper.remark],
  ] as const

export const isStorekeeper = () => context.user.roleEname === 'ckadmin'
export const listed = (name: string, params?: Record<string, string | undefined>, timeout = 10_000) =>
  ({ method: 'get', url: `/Material/${name}`, params, timeout }) as const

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
