/** What is approved: the `orderFlag` of a row, which is also the `approvalType` of a request. */
export const types = { device: 1, consumable: 2, repair: 3, scrap: 4, loss: 5 } as const

/** By type. `steps` is the screen, and `history` the request, that lists the steps taken. */
export const kinds = {
  1: {
    label: '设备领用',
    title: '设备待我审批',
    steps: 'sqApprovalRecord',
    history: 'getSqApprovalRecord',
    save: 'saveApproval',
  },
  2: {
    label: '耗材领用',
    title: '耗材待我审批',
    steps: 'sqApprovalRecord',
    history: 'getSqApprovalRecord',
    save: 'saveHcApproval',
  },
  3: { label: '维保', title: '', steps: 'wbApprovalRecord', history: 'getWbApprovalRecord', save: 'saveWxApproval' },
  4: {
    label: '报废',
    title: '报废审核',
    steps: 'bdApprovalRecord',
    history: 'getbdApprovalRecord',
    save: 'saveBfApproval',
  },
  5: {
    label: '丢失',
    title: '丢失审核',
    steps: 'bdApprovalRecord',
    history: 'getbdApprovalRecord',
    save: 'saveBfApproval',
  },
} as const
export type ApprovalType = keyof typeof kinds
export const approvalTypes = Object.keys(kinds).map(Number) as ApprovalType[]
