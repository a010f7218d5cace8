import { readDate } from '@/core/dates'
import type { DictItem } from '@/core/dicts'
import { http, type Params } from '@/core/http'
import type { Approver } from '@/domain/approvals/approvers'
import type { Step } from '@/domain/approvals/flowStep'

/** An application for leave, as it stands in the list and in its form. */
export interface Leave {
  id?: string
  applyType?: string
  applyTypeStr?: string
  applyStart?: string
  applyEnd?: string
  applyDays?: string | number
  applyReason?: string
  /** Absent until it is submitted. */
  applyState?: string
  applyPersonName?: string
  depName?: string
  taskId?: string
  /** Where present, the applicant can take the application back. */
  taskDefKeyBackFlag?: string
  /** "2" when the user's step has been handled. */
  receiveStatus?: string | number
  /** The user is the applicant. */
  isShowApplyPeraion?: boolean
  /** Present when the step lets the form be changed; true when its dates may change too. */
  whetherModifiedForm?: boolean | string
  needSigna?: string
  infoFlowImagePath?: string
  infoFlowRemark?: string
}
/** For `isReadOnly`: whether the form only shows the application, or the user takes his step in it. */
export const opened = { toRead: '0', toHandle: '1' } as const
export type OpenedFor = (typeof opened)[keyof typeof opened]
/** A row of the list, with which its form is opened. */
export type OpenedLeave = Leave & { isReadOnly: OpenedFor }
export interface LeaveForm {
  olvuApply?: Leave
  histoicFlowList?: Step[]
  applyTypeList?: DictItem[]
  userList?: Approver[]
  fileList?: string[]
}

const withdrawn = '04'
export const rejected = '05'
/** Back with the applicant: withdrawn, or rejected. */
export const cameBack = ({ applyState = '' }: Leave) => [withdrawn, rejected].includes(applyState)
/** Not submitted yet. An application that is under way may lack its state too, but it can be taken back. */
export const isBegun = ({ applyState, taskDefKeyBackFlag }: Leave) => !applyState && !taskDefKeyBackFlag

export const olvuApplyApp = <T>(path: string, params: Params) =>
  http<T>({ method: 'post', url: `/olvuApplyApp/${path}`, params, timeout: 15_000 })

/** The number of days from the first to the last, both counted; nothing until both are known. */
export function datedifference(start?: string, end?: string) {
  const [from, to] = [readDate(start), readDate(end)]
  return from && to ? Math.abs(Math.round((to.getTime() - from.getTime()) / 86_400_000)) + 1 : undefined
}

const pictures = /\.(bmp|jpg|jpeg|png|tiff|gif|pcx|tga|exif|fpx|svg|psd|cdr|pcd|dxf|ufo|eps|ai|raw|wmf)$/i
export const isPicture = (path: string) => pictures.test(path)
