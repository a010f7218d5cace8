import { context } from '@/core/context'
import { asList } from '@/core/locals'
import { spokenTime } from '@/kit/dates/format'
import type { RowLook } from '@/kit/list'

/** An item on an application, as the server has sent it. All its members are sent back. */
export interface Line {
  materialName?: string
  specification?: string
  /** The number of its label. */
  mdName?: string
  /** The label that was scanned: the item's own, or its cargo space's. */
  cId?: string
  /** The binding of label and item. Each request has its own name for it. */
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

/** An application for repair, inspection or scrap. Those for scrap spell `mCode` and `sStatus` with a capital. */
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
  /** The last decision; see `results`. */
  sResult?: string
  /** See `approvalFlag`. */
  sFlag?: string
  sflag?: string
  /** What its state is called. */
  rootName?: string
  remark?: string
  materialWxInfoList?: Line[]
  materialBfInfoList?: Line[]
}
export const numberOf = (paper: Paper) => paper.mcode ?? paper.mCode
export const decided = { agreed: '01', refused: '02' }
export const results = [
  { value: decided.agreed, label: '同意' },
  { value: decided.refused, label: '不同意' },
]
export const approvalFlag = { running: '01', ended: '02' }
/** The state of an application, with its tone. Where the server does not name it, the last decision stands for it. */
function stateOf({ rootName, sResult, sFlag }: Paper) {
  const decision = results.find(result => result.value === sResult)?.label ?? sResult
  // an application whose approval has ended may have been turned down: it is not green
  return { text: rootName || decision, tone: sFlag === approvalFlag.running ? ('warn' as const) : undefined }
}
/** "绝缘子 等3件". Without items it is the remark; without a remark "李伟的维修申请", where `what` is "维修申请". */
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
    const { text, tone } = stateOf(paper)
    return {
      title,
      right: text,
      tone,
      lines: [
        [paper.applicantName, spokenTime(paper.applyTimeStr)].filter(Boolean).join(' · '),
        paper.remark !== title && paper.remark && `备注：${paper.remark}`,
        numberOf(paper),
      ],
    }
  }
export function paperFacts(paper: Paper) {
  const { text, tone } = stateOf(paper)
  return [
    ['申请单号', numberOf(paper)],
    ['申请人', paper.applicantName],
    ['申请时间', paper.applyTimeStr],
    ['状态', text, tone],
    ['备注', paper.remark],
  ] as const
}

export const isStorekeeper = () => context.user.roleEname === 'ckadmin'
