import { expect, test } from 'vitest'
import { saveSetting } from '@/core/locals'
import { storeLibrary } from '@/domain/local/riskLibrary'
import { answer, asked, client, settled, sheet, signIn, tapSheet, toasts } from '../../../test/client'
import { classificationChain, classificationFields, classifyByWords, type Library } from './classification'
import { type Classification, searchLibrary } from './riskLibrary'

function chainOn(library: Library, chosen: Classification) {
  signIn('liwei')
  const rows = (['sdss', 'sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx'] as const).filter(part =>
    library === 'first' ? part !== 'sdsb' : !part.startsWith('fx'),
  )
  const chain = classificationChain(() => chosen, { library, rows, dangerType: () => 2 })
  return { chain, texts: () => chain.rows().map(row => row.text) }
}

const full = Object.fromEntries(
  ['sdss', 'sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx'].flatMap(part => [
    [`${part}_value`, `${part}0`],
    [`${part}_value_str`, part],
  ]),
) as Classification

test('a device type brings its facility and empties what lies below', async () => {
  const chosen = { ...full }
  const { chain, texts } = chainOn('upgraded', chosen)
  const entries = [{ id: 't1', typeName: '绝缘子', facilitiesId: 'f1', facilitiesName: '线路本体' }]
  answer('GET /danger/findDangerFXSBList', () => entries)
  const tapping = chain.select('sblx')
  // a second tap while the list is on its way opens no second sheet
  await settled(chain.select('sblx'))
  expect(asked('GET /danger/findDangerFXSBList')).toEqual({ type: '2', id: '', dangerType: '2' })
  await tapSheet('绝缘子')
  await tapping
  expect(sheet()).toBeUndefined()
  expect(texts()).toEqual(['线路本体', '绝缘子', '请选择', ''])
  expect(classificationFields(chosen, 'upgraded')).toEqual({
    sdss: 'f1',
    sblx: 't1',
    sdsb: undefined,
    sbbj: undefined,
    sdssstr: encodeURI('线路本体'),
    sblxstr: encodeURI('绝缘子'),
    sdsbstr: '',
    sbbjstr: '',
  })
})

test('a level of which the record has only the id can be chosen anew, and says so', () => {
  const { texts } = chainOn('upgraded', { sdss_value: 'f1', sblx_value: 't1', sdsb_value: 'd1' })
  expect(texts()).toEqual(['请选择', '请选择', '请选择', '请选择'])
})

test('a level that the server refuses is told', async () => {
  answer('GET /danger/findDangerFXSBList', () => ({ status: '9', flag: '系统繁忙' }))
  await chainOn('upgraded', {}).chain.select('sblx')
  expect(toasts()).toEqual(['系统繁忙'])
})

test('the older chain keeps what lies below an entry chosen again, and names device and part apart', async () => {
  const chosen = { ...full }
  const { chain, texts } = chainOn('first', chosen)
  answer('GET /danger/getFengXianShiBie', ({ type }) =>
    type === '3'
      ? [{ id: 'x', partId: 'p1', deviceId: 'd1', name: '绝缘子-钢帽-上' }]
      : [{ id: 'sblx0', typeName: '金具' }],
  )
  await settled(chain.select('sblx'))
  await tapSheet('金具')
  expect(chosen).toEqual(full)
  await settled(chain.select('sbbj'))
  expect(asked('GET /danger/getFengXianShiBie')).toMatchObject({ type: '3', id: 'sblx0' })
  await tapSheet('绝缘子-钢帽-上')
  expect(texts()).toEqual(['sdss', 'sblx', '绝缘子-钢帽-上', '请选择', ''])
  expect(classificationFields(chosen, 'first')).toMatchObject({
    sdsb: 'd1',
    sbbj: 'p1',
    fxlx: undefined,
    sdsbStr: encodeURI('绝缘子'),
    sbbjStr: encodeURI('钢帽'),
    fxbxStr: '',
  })
})

test('unknown equipment is classified in one go', async () => {
  const chosen: Classification = { sdss_value: 'f0', sdss_value_str: '未知' }
  const { chain, texts } = chainOn('first', chosen)
  const entry = {
    id: 's',
    describe: '不明',
    partId: 'p',
    partName: '部件',
    deviceId: 'd',
    deviceName: '设备',
    facilitieId: 'f',
  }
  answer('GET /danger/getDangerInfoBykeys', () => ({
    t: [
      { ...entry, facilitieName: '未知', deviceTypeId: 't', deviceTypeName: '类型', dangerId: 'r', dangerName: '风险' },
    ],
  }))
  await chain.select('sblx')
  expect(texts()).toEqual(['未知', '类型', '设备-部件', '风险', '不明'])
})

test.each([
  [2, '类型', ['f', 'e', undefined, undefined]],
  [3, '条目', ['f', 't', 'e', undefined]],
  [4, '条目', ['f', 't', 'd', 'e']],
])(
  'keywords settle the levels down to depth %i; other equipment empties those below',
  async (depth, button, levels) => {
    signIn('liwei')
    saveSetting('danger_tier', depth)
    const entry = { id: 'e', name: '条目', typeId: 't', typeName: '类型', deviceId: 'd', deviceName: '设备' }
    answer('GET /danger/findFXSBList', () => [{ ...entry, facilitiesId: 'f', facilitiesName: '设施' }])
    const chosen: Classification = { ...full }
    async function find() {
      await settled(classifyByWords(chosen, '瓷 瓶', 1))
      expect(asked('GET /danger/findFXSBList')).toEqual({ name: encodeURI('瓷 瓶'), dangerType: '1' })
      await tapSheet(button)
    }
    await find()
    const ids = () => [chosen.sdss_value, chosen.sblx_value, chosen.sdsb_value, chosen.sbbj_value]
    expect(ids()).toEqual(levels)

    // found once more, it keeps what was chosen below it
    chosen.sbbj_value ??= 'below'
    await find()
    expect(ids()).toEqual([...levels.slice(0, 3), levels[3] ?? 'below'])
  },
)

test.each(['upgraded', 'om', 'first'] as const)(
  'a form that was never opened with signal finds in the phone’s library what the server has: %s',
  async library => {
    /** Chooses the first entry of each level. */
    async function classified() {
      const chosen: Classification = {}
      const { chain } = chainOn(library, chosen)
      for (const { part } of chain.rows()) {
        await settled(chain.select(part))
        await tapSheet(sheet()![0])
      }
      return chosen
    }
    signIn('liwei')
    const entries = await searchLibrary('')
    client.network = 'none'
    await storeLibrary(entries)
    const [onPhone, found] = [await classified(), await searchLibrary('绝缘子,')]
    expect(await searchLibrary('没有这个,')).toEqual([])
    client.network = 'wifi'
    expect(onPhone).toEqual(await classified())
    expect(found.map(({ id }) => id)).toEqual((await searchLibrary('绝缘子,')).map(({ id }) => id))
  },
)
