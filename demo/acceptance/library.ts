/*
 * Serves the tree from which a defect is described: part types, the kinds under a type, and for a
 * kind its defect parts, locations and categories. The flat lists are built once from the tree
 * when the module loads, and requests filter them by the parent's id.
 */
import { type Answers, yes } from '../answers'
import { dict, extendWorld } from '../world'

extendWorld(world => {
  world.dictionaries.ysxl_specific_points = dict('1:横担端', '2:导线端', '3:串中')
  world.dictionaries.ysxl_defect_type = dict('1:一般', '2:严重', '3:危急')
})

const phases = ['左相', '中相', '右相']
/** Under each type its kinds, and of each the defect parts, the locations and the categories. */
const tree: Record<string, Record<string, string[][]>> = {
  杆塔: {
    塔身: [
      ['A腿', 'B腿', 'C腿', 'D腿'],
      ['塔材', '螺栓', '脚钉'],
      ['缺失', '变形', '松动'],
    ],
    横担: [phases, ['塔材', '螺栓'], ['缺失', '锌层破损']],
  },
  绝缘子: { 复合绝缘子: [phases, ['大号侧', '小号侧'], ['伞裙破损', '均压环装反']] },
  金具: { U型挂环: [phases, ['大号侧', '小号侧'], ['缺销钉', '销钉未开口']], 防振锤: [phases, [], ['移位', '缺失']] },
  基础: { 保护帽: [[], [], ['破损', '未浇制']] },
}
/**
 * Ids come from positions, counted from 1, so 杆塔 is pt1 and its kind 塔身 is pt1k1. Inserting an
 * entry shifts the ids after it, and the sample defects use some of them.
 */
const named = <More>(prefix: string, names: string[], more: More) =>
  names.map((name, at) => ({ id: `${prefix}${at + 1}`, name, sort: String(at + 1), ...more }))

export const partTypes = named('pt', Object.keys(tree), {})
export const partKinds = partTypes.flatMap(type =>
  named(`${type.id}k`, Object.keys(tree[type.name]), { partTypeId: type.id }),
)
/**
 * The letter keeps the three lists apart under one kind: in pt1k1, p2 is B腿, l2 is 螺栓 and c2 is
 * 变形.
 */
const third = (at: number, letter: string) =>
  partKinds.flatMap(kind => {
    const type = partTypes.find(one => one.id === kind.partTypeId)!
    return named(`${kind.id}${letter}`, tree[type.name][kind.name][at], { differentPartsId: kind.id })
  })
const thirdLevel = {
  defectiveParts: third(0, 'p'),
  defectLocation: third(1, 'l'),
  defectCategory: third(2, 'c'),
}

export const answers: Answers = {
  'GET /lineReYs/findPartTypeList': () => yes(partTypes, '1'),
  'GET /lineReYs/findDifferentPartsList': ({ id }) =>
    yes(
      partKinds.filter(kind => kind.partTypeId === id),
      '1',
    ),
  'GET /lineReYs/findFQList': ({ id }) => {
    // The three lists are present in every answer; one is empty where the tree has nothing, such
    // as the locations of 防振锤.
    const lists = Object.entries(thirdLevel).map(([name, all]) => [
      name,
      all.filter(one => one.differentPartsId === id),
    ])
    return yes(Object.fromEntries(lists), '1')
  },
}
