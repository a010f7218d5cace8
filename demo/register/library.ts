import type { Classified, What } from '@/modules/register/requests'
import type { Handler } from '../answers'

/** Each class by its names from the top, and its grade. */
const classes: Record<What, string[]> = {
  defect: [
    '绝缘子/瓷质绝缘子/伞裙/破损/釉面破损面积小于40平方毫米:1',
    '杆塔/角钢塔/塔身/螺栓缺失/缺少少量螺栓:1',
    '金具/保护金具/防振锤/移位/防振锤滑移:1',
    '附属设施/标志牌/杆号牌/图文不清/杆号牌褪色:1',
    '绝缘子/瓷质绝缘子/伞裙/破损/一串中多片破损:2',
    '绝缘子/复合绝缘子/芯棒/护套破损/芯棒外露:3',
    '杆塔/角钢塔/塔身/锈蚀/镀锌层脱落，出现锈坑:2',
    '金具/连接金具/销钉/缺失/开口销缺失:3',
    '导地线/导线/本体/断股/损伤截面不超过7%:1',
    '导地线/导线/本体/断股/损伤截面超过25%:3',
  ],
  hazard: [
    '树竹隐患/线下超高树木:2',
    '违章堆放/塔基旁堆土堆料:3',
    '外力破坏/大型机械施工:1',
    '树竹隐患/通道边坡树木:3',
    '外力破坏/塔基附近取土:2',
    '异物隐患/易漂浮物:3',
  ],
}
export const levelKeys = {
  defect: ['partType', 'differentParts', 'defectiveParts', 'defectCategory', 'defectClass'],
  hazard: ['hazardType', 'hazardDetailType'],
} as const

interface Entry {
  id: string
  parentId: string
  depth: number
  text: string
  grade: string
}
function libraryOf(what: What) {
  const entries = new Map<string, Entry>()
  const paths = classes[what].map(line => {
    const [path, grade] = line.split(':')
    let parentId = ''
    return path.split('/').map((text, depth) => {
      const key = `${parentId}/${text}`
      if (!entries.has(key)) entries.set(key, { id: `${what}-class-${entries.size}`, parentId, depth, text, grade })
      parentId = entries.get(key)!.id
      return entries.get(key)!
    })
  })
  return { entries: [...entries.values()], paths }
}
const libraries = { defect: libraryOf('defect'), hazard: libraryOf('hazard') }

export const entryName = (what: What, id?: string) => libraries[what].entries.find(entry => entry.id === id)?.text
/** A record of the first day whose text has the first of these words is of the first class above, and so on. */
const words = { defect: ['绝缘子', '螺栓', '防振锤', '杆号牌'], hazard: ['树木', '堆放', '施工'] }
const asClass = (what: What, path: Entry[]): Classified =>
  Object.fromEntries(
    levelKeys[what].flatMap((key, depth) => [
      [key, path[depth].id],
      [`${key}Name`, path[depth].text],
    ]),
  )
const classesOf = (what: What) => words[what].map((_, at) => asClass(what, libraries[what].paths[at]))
const firstClasses = { defect: classesOf('defect'), hazard: classesOf('hazard') }
export const classified = (what: What, text: string) =>
  firstClasses[what].find((_, at) => text.includes(words[what][at])) ?? firstClasses[what][0]

/** One level, as a bare list. Hazards begin at type "2". */
export const findDangerFXSBList =
  (what: What): Handler =>
  ({ type, parentId = '' }) => {
    const depth = Number(type) - (what === 'defect' ? 1 : 2)
    return libraries[what].entries
      .filter(entry => entry.depth === depth && entry.parentId === parentId)
      .map(({ id, text, grade }) => {
        if (depth === levelKeys[what].length - 1) return { id, describe: text, grade }
        return type === '2' ? { id, typeName: text } : { id, name: text }
      })
  }
