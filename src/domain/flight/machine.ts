import { context } from '@/core/context'
import { alert, busy, confirm, showToastTop } from '@/core/feedback'
import { http, type Request } from '@/core/http'
import { saveSetting, setting } from '@/core/locals'
import { flightPhotos } from '@/domain/local/flights'
import { flight } from '@/plugins/flight'
import { rethrowFault } from '@/plugins/phone'

/** What the flight app is handed: the server's parameters, most of which only the app reads, and the work to do. */
export interface Machine {
  /** 1 a new flight; 2 one that goes on, or one of a downloaded plan. */
  type?: number
  config?: Record<string, unknown>
  /** Groups of parts to photograph. */
  partAll?: Record<string, unknown>
  userInfo?: { id?: string; name?: string; login_name?: string; dept_id?: string; company_id?: string }
  towers?: object[]
  /** The records to go on with. */
  ops?: object[]
  user?: object
}
declare module '@/core/locals' {
  interface Settings {
    /** The parameters as they came last, for flights without a network. */
    machineParams_uav: Machine
  }
}

/** Where the flight app reports a tower's position and its side by itself. */
export const towerAddresses = () => ({
  jiaoyanUrl: `${context.serverUrl}/machine/jiaoyanTower`,
  updateTowerSide: `${context.serverUrl}/machine/updateTowerSide`,
})
/** Where the flight app reads and saves the order of a tower's parts. */
export const partAddresses = () => ({
  findAllTowerParts: `${context.serverUrl}/towerParts/findAllTowerParts`,
  saveTowerParts: `${context.serverUrl}/towerParts/saveTowerParts`,
})

/** Asks for the pilot's parameters and adds to their `config`. If the server has none, the user is told. */
export async function askMachine(where: Pick<Request, 'url' | 'server'>, config: Machine['config']) {
  const { t } = await http<Machine | undefined>({ ...where, method: 'get', params: { userId: context.user.id } })
  if (!t?.config || typeof t.config !== 'object') return void showToastTop('服务器未返回无人机参数')
  return { ...t, type: 1, config: { ...t.config, ...config } } satisfies Machine
}
/** Like `askMachine`, and keeps the parameters on the phone. */
export async function fetchMachine(...asked: Parameters<typeof askMachine>): Promise<Machine | undefined> {
  const machine = await askMachine(...asked)
  if (machine) saveSetting('machineParams_uav', machine)
  return machine
}

/**
 * The parameters in the name of the user who is logged in. Parameters that a colleague has fetched name the colleague,
 * and the flight would count as his.
 */
export function ofUser(machine: Machine): Machine {
  const { id, empName: name, loginName: login_name, deptId: dept_id, companyId: company_id } = context.user
  if (!machine.userInfo || machine.userInfo.id === id) return machine
  return { ...machine, userInfo: { ...machine.userInfo, id, name, login_name, dept_id, company_id } }
}
/** The kept parameters, in the name of the user who is logged in. If the phone has none, the user is told. */
export function storedMachine(config: Machine['config'] = {}): Machine | undefined {
  const stored = setting('machineParams_uav')
  if (!stored) return void alert('温馨提示', '本机还没有无人机参数，请联网后在“离线数据”下载')
  return { ...ofUser(stored), config: { ...stored.config, ...config } }
}

export type Launch = 'manual' | 'continueManual' | 'autonomous' | 'continueDownload'
/** Hands the work to the flight app, and waits until the app has returned and its last rows can be read. */
export async function fly(launch: Launch, machine: Machine) {
  await flight[launch](machine).catch(rethrowFault)
  await busy('数据重新加载中,请稍后。。。', () => new Promise(written => setTimeout(written, 1000)))
}

/** Asks whether to fetch photos that are still on the drone. `lacking` says that a ticked record has such photos. */
export async function confirmDownload(lacking: boolean) {
  if (lacking) return confirm('继续下载', '确定继续下载吗？')
  void alert('继续下载', '请选择图片异常的记录？')
  return false
}
/**
 * What the flight app needs to fetch the photos of records: each record, with the parts of its photos. A record without
 * photos is left out.
 */
export async function downloadEntries<T extends { opid: string }>(records: T[]) {
  const entries = []
  for (const record of records) {
    const photos = await flightPhotos.all({ opid: record.opid })
    const opParts = photos.map(({ partcode, partname }) => ({ value: partcode, label: partname, checked: false }))
    if (opParts.length) entries.push({ ...record, ttshFlag: '0', opParts })
  }
  return entries
}
