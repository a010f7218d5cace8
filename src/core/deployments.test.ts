import { expect, test, vi } from 'vitest'
import { answer, askedAll, client, settled, toasts } from '../../test/client'
import { context } from './context'
import { getPlatAreaList, getPlatFormList, loadProgram, type Program, saveProgram } from './deployments'
import { transports } from './transports'
import { saveSetting, setting } from './locals'

const configuration = (status: number, text: string) => {
  transports.web = async () => ({ status, text })
}
const entry = { _type: 'production', _ip: '10.1.1.1', _port: '80', _name: 'qav' }
const programOf = (...address: Partial<Program['address'][number]>[]): Program => ({
  _title: '泉城供电公司',
  address: address.map(more => ({ ...entry, ...more })),
})

test('offers the deployments in the order of the file, read afresh each time', async () => {
  const list = (await getPlatFormList())!
  expect(list.map(program => program._title)).toEqual([
    '泉城供电公司',
    '岱东省电力公司',
    '泉城供电公司(VPN)',
    '泉城供电公司(运检版)',
  ])
  expect(list[0].address.map(server => server._type)).toEqual(['production', 'test'])
  expect(await getPlatAreaList()).toEqual([{ _name: '中国' }])
  const times = askedAll('GET /config/services.xml').map(seen => seen.params.timestamp)
  expect(times.every(Number)).toBe(true)
})

test.each([
  ['missing', 404, ''],
  ['empty', 200, ''],
  ['cut off', 200, '<platform><programs><program title="泉城'],
  ['not XML', 200, '{"programs":[]}'],
  ['the page of a gateway', 200, '<html><body><p>login</p></body></html>'],
  ['without deployments', 200, '<platform><programs/></platform>'],
  ['out of reach', -1, ''],
])('a configuration file that is %s is said to the user', async (_case, status, text) => {
  configuration(status, text)
  expect(await getPlatFormList()).toBeUndefined()
  expect(toasts()).toEqual(['地市列表获取失败，请检查网络后重试!'])
})

test('a single deployment without servers is a list of one', async () => {
  configuration(200, '<platform><programs><program title="泉城"/></programs></platform>')
  expect(await getPlatFormList()).toEqual([{ _title: '泉城', address: [] }])
})

test('the production server of the chosen deployment serves the session', async () => {
  vi.useFakeTimers()
  answer('GET /sys/getInitSettings', () => ({
    status: '1',
    t: {
      system_app_http: 2,
      system_app_http_timeout: '8000',
      platform_image: 'http://img',
      index_map_vpn_service: '',
      index_map_service: 'http://map',
    },
  }))
  Object.assign(context, { websocketurl: 'ws://old', serverStaticUrl: 'http://old', httpType: 2 })
  saveProgram(programOf({ _type: 'test', _ip: '10.9.9.9' }, { _authPort: '443' }))
  const loading = loadProgram('production')
  // the addresses hold before any answer
  expect(context).toMatchObject({
    serverUrl: 'http://10.1.1.1:80/qav/app',
    serverUrlAuth: 'https://10.1.1.1:443/qav/app',
    serveIP: '10.1.1.1',
    websocketurl: '',
    serverStaticUrl: '',
    httpType: 1,
  })
  await loading
  expect(context).toMatchObject({
    httpType: 2,
    httpTimeout: 8000,
    serverStaticUrl: 'http://img',
    helpDownloadUrl: 'http://img/qav_help.doc',
    arcgisMapServerUrl: 'http://map',
  })
  expect(setting('kvd_cloud_overhaul_url')).toBeUndefined()
  await vi.advanceTimersByTimeAsync(1000)
  expect(client.native).toEqual([
    [
      'SaveUserInfo',
      'coolMethod',
      ['serverinfo', 'http://10.1.1.1:80/qav/app', 'qav', undefined, undefined, undefined],
    ],
  ])
})

test('a provincial deployment has its maintenance cloud on the same host', () => {
  saveProgram(programOf({ _provincial: '1' }))
  void loadProgram('production')
  expect({ provincial: context.provincial, kvd_cloud_overhaul_url: setting('kvd_cloud_overhaul_url') }).toEqual({
    provincial: '1',
    kvd_cloud_overhaul_url: 'http://10.1.1.1:80',
  })
  saveSetting('machineParams_uav', { config: { jiaoyanUrl: 'http://10.1.1.1:80/qav/app/machine/jiaoyanTower' } })
  // the token of the next deployment must not reach it, nor the reports of its drones
  saveProgram(programOf({ _ip: '10.2.2.2' }))
  void loadProgram('production')
  expect(setting('kvd_cloud_overhaul_url')).toBeUndefined()
  expect(setting('machineParams_uav')).toBeUndefined()
})

test('settings of a deployment that has been left behind do not reach the new one', async () => {
  const answers: ((image: string) => void)[] = []
  answer('GET /sys/getInitSettings', async () => ({
    status: '1',
    t: { platform_image: await new Promise<string>(resolve => answers.push(resolve)) },
  }))
  saveProgram(programOf({}))
  const old = loadProgram('production')
  saveProgram(programOf({ _ip: '10.2.2.2' }))
  const now = loadProgram('production')
  await settled()
  answers[1]('new')
  await now
  answers[0]('old')
  await old
  expect(context.serverStaticUrl).toBe('new')
})

test.each(['{', '[]', '"x"', '{"address":[null]}', '{"address":"x"}'])(
  'a stored deployment that is %s changes nothing',
  text => {
    const before = { ...context }
    localStorage.setItem('programInfo', text)
    void loadProgram('production')
    expect(context).toEqual(before)
  },
)
