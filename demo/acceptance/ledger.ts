/*
 * Answers the ledger of a tower: first the lines, then the towers of a line, then one request for
 * each section of what is built there. The section rows are fixed samples, the same for any tower
 * found on the line that is asked for. Lines and towers come from the new line's data and are
 * given out page by page.
 */
import type { AssumedLedgerRow } from '@/modules/acceptance/ledger/assumed'
import { type Answers, type Handler, page } from '../answers'
import { addMenus } from '../menus'
import { newLines, newTowers } from './newLine'

addMenus('线路验收', 1090, ['一塔一账', 'ytyzDangerRecord'])
addMenus('验收管理', 1090, ['一塔一账', 'ytyzDangerRecord'])

const built = { constructionUnit: '岱东送变电工程公司', constructionDate: '2026-09-18' }
/**
 * The path is made from the name alone, so the two cannot differ.
 */
const drawing = (fileName: string) => ({ fileName, filePath: `/file/${fileName}` })
/** By the request of each section; `undefined` where no tower has any of it. */
const sections: Record<string, AssumedLedgerRow[] | undefined> = {
  findOlvuBasicEngineering: [
    {
      name: '挖孔桩基础',
      model: 'WK1260',
      specification: 'C30混凝土',
      quantity: 4,
      ...built,
      ...drawing('基础施工图.pdf'),
    },
  ],
  findjdlist: [{ name: '方环加射线', specification: 'φ12镀锌圆钢', ...built, ...drawing('接地装置图.pdf') }],
  findgtlistbyid: [
    { name: '角钢塔', model: '1A3-ZM2', specification: '呼高24米', ...built, ...drawing('铁塔总图.pdf') },
  ],
  finddx: [{ name: '钢芯铝绞线', model: 'JL/G1A-300/40', ...built }],
  finddxx: [{ name: '铝包钢绞线', model: 'JLB20A-80', ...built }],
  findgl: [{ model: 'OPGW-24B1-90', ...built }],
  findjcky: [{ name: '乡村公路', position: '大号侧120米' }],
  findfwcq: undefined,
  findsmkf: [{ name: '杨树', quantity: 36, position: '小号侧线下' }],
  findfzc: [{ model: 'FRY-3/5', quantity: 6 }],
  findjyz: [{ name: '复合绝缘子', model: 'FXBW-110/70', quantity: 3 }],
  findjgb: undefined,
  findfhssList: [{ name: '防鸟刺', quantity: 9 }],
}
/**
 * Gives no rows when the tower belongs to another line, the same answer as for a section that has
 * none.
 */
const section =
  (rows?: AssumedLedgerRow[]): Handler =>
  ({ lineId, towerId }, world) => ({ t: world.tower(towerId)?.lineId === lineId ? rows : undefined })
/** A page without rows has no `t`. */
function onePage<R>(rows: R[], currentPage: string, size: number) {
  // Takes the bare list out of the page, because these answers carry the rows directly in t.
  const { list } = page(rows, currentPage, size).t
  return list.length ? { t: list } : {}
}

export const answers: Answers = {
  'GET /basCTowerwh/findxjxlList'({ lineName = '', currentPage }, world) {
    // Without a name the search text is empty, which every line's name includes, so the whole list
    // is found.
    const found = newLines(world).filter(({ name }) => name.includes(decodeURI(lineName)))
    return onePage(
      found.map(({ id, name }) => ({ id, lineName: name })),
      currentPage,
      15,
    )
  },
  'GET /basCTowerwh/findgtList'({ lineId, ID = '', currentPage }, world) {
    // Despite its name, ID is matched as a part of the tower number, not against the tower's id.
    const found = newTowers(world).filter(tower => tower.lineId === lineId && tower.towerNo.includes(decodeURI(ID)))
    return onePage(
      found.map(({ id, lineName, towerNo }) => ({ id, lineId, lineName, towerNo })),
      currentPage,
      10,
    )
  },
  ...Object.fromEntries(Object.entries(sections).map(([name, rows]) => [`GET /basCTowerwh/${name}`, section(rows)])),
}
