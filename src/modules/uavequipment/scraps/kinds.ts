/** Damaged devices are scrapped and lost ones written off in the same way; only their lists have their own requests. */
export const kinds = {
  scrap: {
    name: '报废',
    /** The kind's code in a record. */
    scrapType: '1',
    /** The kind's code for the screens on which an application is handed in. */
    item: '0',
    list: 'bfApply',
    search: 'bfNewPage',
    load: 'getBfOrder',
    /** What the request for a tab carries besides its statuses. */
    tab: { applyType: '1' },
    /** The screen on which a saved application is deleted, when not the one on which it is handed in. */
    deletes: undefined,
    /** What can be applied for from the list. */
    applies: ['loss', 'scrap'],
  },
  loss: {
    name: '丢失',
    scrapType: '2',
    item: '1',
    list: 'dsApply',
    search: 'dsNewPage',
    load: 'getDsOrder',
    tab: {},
    deletes: 'bfComit',
    applies: ['loss'],
  },
} as const
export type ScrapKind = keyof typeof kinds
