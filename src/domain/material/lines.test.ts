import { expect, test } from 'vitest'
import { answer, settled, signIn, tapQuestion, toasts } from '../../../test/client'
import { feedback } from '@/core/feedback'
import { firstFailure } from '@/kit/form/checks'
import { lineChecks, type MaterialLine, materialLines } from './lines'
import { findMaterialByType, materialsOf, searchTree } from './tree'

const material = (id: string, materialName: string, kcNum = 5) => ({ id, materialName, materialDw: '个', kcNum })
const groups = [
  { id: 'g1', materialList: [material('a', 'U型挂环'), material('b', '线夹', 0)] },
  { id: 'g2', materialList: [material('c', '安全带')] },
  { id: 'g3' },
]
const line = (mId: string, rNum?: MaterialLine['rNum']): MaterialLine => ({ mId, infoName: mId, rNum })
async function tick(edit: ReturnType<typeof materialLines>, ids?: string[]) {
  await settled(edit.pick())
  const popup = feedback.popups.at(-1)!
  await settled(popup.done(ids && materialsOf(groups).filter(one => ids.includes(one.id))))
  return popup.props.ticked
}

test('ticks become lines; a line that stays keeps its quantity, and one of another tree is left alone', async () => {
  const form = { lines: [line('elsewhere', 1), line('c', 4)] }
  const edit = materialLines(() => form, 'lines', { tree: () => groups, inStockOnly: true })
  const held = () => Object.fromEntries(form.lines.map(one => [one.mId, one.rNum]))

  expect(await tick(edit, ['a', 'b', 'c'])).toContain('c')
  expect(held()).toEqual({ elsewhere: 1, c: 4, a: 0 })
  expect(toasts()).toEqual(['线夹没有库存，未添加'])
  await tick(edit)
  expect(form.lines).toHaveLength(3)
  await tick(edit, [])
  await tick(edit, ['c'])
  expect(held()).toEqual({ elsewhere: 1, c: 0 })

  void edit.remove(form.lines[1])
  expect(await tapQuestion('确定')).toBe('您要移除第2个物资，确认继续？')
  expect(held()).toEqual({ elsewhere: 1 })
})

test.each([
  [[], '请选择物资！'],
  [[1, ''], '请填写申请数量！'],
  [[0.5], '请填写申请数量！'],
  [[-2], '请填写申请数量！'],
  [[10000, 0], '申请数量需小于9999！'],
  [['1', 9999], undefined],
])('the quantities %j give %s', (quantities, text) => {
  const lines = quantities.map(rNum => line('a', rNum))
  expect(firstFailure(lineChecks(lines, 9999))).toBe(text)
})

test('a search minds the case, and leaves out types without a match', () => {
  expect(searchTree(groups, 'U型')).toMatchObject([{ id: 'g1', materialList: [{ id: 'a' }] }])
  expect(searchTree(groups, 'u型')).toEqual([])
})

test.each([[groups], [{ mlyLists: groups }]])('the tree is read bare and wrapped', async t => {
  signIn()
  answer('GET /Material/findMaterialByType', () => ({ status: '0', t }))
  expect(await findMaterialByType()).toEqual(groups)
})
