/** Damaged devices are scrapped and lost ones written off in the same way, by requests of their own. */
export const kinds = {
  scrap: {
    name: '报废',
    /** Its code in a record is `scrapType`; the screens on which one is handed in call it by another, `item`. */
    scrapType: '1',
    item: '0',
    list: 'bfApply',
    search: 'bfNewPage',
    load: 'getBfOrder',
    tab: { applyType: '1' },
    /** Where a saved application is deleted, when not where it is handed in. */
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
