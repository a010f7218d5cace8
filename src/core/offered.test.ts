import { expect, test, vi } from 'vitest'
import { sheet, tapSheet } from '../../test/client'
import { pickArea } from './offered'
import { transports } from './transports'

const areas = `<platform><programs><program title="泉城"/></programs><areas><country name="中国">
  <province name="岱东省"><city name="泉城市"><town name="历山区"/><town name="东山区"/></city><city name="海州市"/></province>
</country></areas></platform>`

test('goes down from the province to the town, and ends where nothing lies below', async () => {
  transports.web = async () => ({ status: 200, text: areas })
  const walk = async (...names: string[]) => {
    const area = pickArea()
    await vi.waitFor(() => expect(sheet()).toEqual(['岱东省']))
    for (const name of names) await tapSheet(name)
    return area
  }
  expect(await walk('岱东省', '泉城市', '东山区')).toEqual(['岱东省', '泉城市', '东山区'])
  expect(await walk('岱东省', '海州市')).toEqual(['岱东省', '海州市'])
  expect(sheet()).toBeUndefined()
})
