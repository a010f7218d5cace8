import { phone } from '@/plugins/phone'
import { saveUserInfo } from '@/plugins/shell'
import { type Context, context, isProvincial, noInitSettings } from './context'
import { showToastTop } from './feedback'
import { formContentType, http, ok } from './http'
import { installation } from './installation'
import { asList, locals, saveSetting } from './locals'
import { transports } from './transports'

declare module './locals' {
  interface Stored {
    programInfo: Program
    /** The settings that a server gave last: they hold from the start, and for a whole run without a network. */
    initSettings: { serverUrl: string; settings: Partial<Context> }
  }
}

/** One server of a deployment, as the configuration file lists it. */
interface ServerEntry {
  _type: string
  _ip: string
  _port: string
  _name: string
  _authPort?: string
  /** Not empty: the deployment is reached through the VPN. */
  _vpn?: string
  /** "1" marks a provincial deployment. */
  _provincial?: string
}
/** A city or company the user can choose at login. */
export interface Program {
  _title: string
  address: ServerEntry[]
}

/** Reads `config/services.xml`, afresh on every call. The user is told of a file that is missing or damaged. */
async function configuration() {
  const { fileServerUrl } = await installation()
  const { status, text } = await transports.web({
    method: 'get',
    url: `${fileServerUrl}/config/services.xml?timestamp=${Date.now()}`,
    headers: { 'Content-Type': formContentType },
    timeout: 15_000,
  })
  const file = new DOMParser().parseFromString(status === 200 ? text : '', 'text/xml')
  // the page of some gateway can be sound XML too
  if (!file.querySelector('parsererror') && file.querySelector('platform > programs > program')) return file
  showToastTop('地市列表获取失败，请检查网络后重试!')
}
/** An element as a record: its attributes with an underscore before their names, and lists of what lies in it. */
function parsed(element: Element) {
  const record: Record<string, unknown> = {}
  for (const { name, value } of element.attributes) record[`_${name}`] = value
  for (const child of element.children) record[child.tagName] = [...asList(record[child.tagName] as []), parsed(child)]
  return record
}

/** The deployments in the order offered; nothing when the list could not be read. */
export async function getPlatFormList(): Promise<Program[] | undefined> {
  const programs = (await configuration())?.querySelectorAll('platform > programs > program')
  return programs && [...programs].map(program => ({ address: [], ...parsed(program) }) as unknown as Program)
}
export async function getPlatAreaList() {
  const areas = (await configuration())?.querySelectorAll('platform > areas > country')
  return [...(areas ?? [])].map(parsed)
}

export function saveProgram(program: Program) {
  const isOther = JSON.stringify(locals.getObject('programInfo')) !== JSON.stringify(program)
  if (isOther) {
    // the next session's token is not meant for the cloud of the last deployment
    locals.empty('kvd_cloud_overhaul_url')
    // the drones' parameters name its servers too: they are downloaded anew
    locals.empty('machineParams_uav')
    // if the login gets no answer to its request for the patrol model, the last deployment's model must not stay
    locals.empty('XUNSHI_MODEL_ALL')
  }
  locals.setObject('programInfo', program)
}

export function removeNetWorkType() {
  context.netWorkType = undefined
}

/**
 * Makes the stored deployment's servers of that type the session's servers. The addresses hold at once; the promise
 * ends when the deployment's own settings have arrived, or could not be had.
 */
export function loadProgram(type: string): Promise<void> {
  const program = locals.getObject('programInfo')
  const entries = asList(program.address).filter(entry => entry?._type === type)
  settingsLoaded = Promise.all(entries.map(entry => useServer(entry, type))).then(() => {})
  return settingsLoaded
}
let settingsLoaded: Promise<void> = Promise.resolve()
/** Resolves when the settings asked for last have arrived: for whoever builds addresses on them. */
export const deploymentReady = () => settingsLoaded

async function useServer(entry: ServerEntry, type: string) {
  const { _ip: ip, _port: port, _name: name, _authPort: authPort = '' } = entry
  const serverUrl = `http://${ip}:${port}/${name}/app`
  // the file server, the map and the chat of the last deployment are not this one's
  if (serverUrl !== context.serverUrl) Object.assign(context, noInitSettings)
  Object.assign(context, {
    serverUrl,
    serverUrlAuth: authPort && `https://${ip}:${authPort}/${name}/app`,
    serveIP: ip,
    servePort: port,
    serverName: name,
    isUseVpn: entry._vpn ?? '',
    provincial: entry._provincial ?? '',
  })
  if (isProvincial()) saveSetting('kvd_cloud_overhaul_url', `http://${ip}:${port}`)
  context.netWorkType = type
  // the shell keeps a copy for its native screens; it is written later, so as not to hold up the start
  setTimeout(() => void saveUserInfo('serverinfo', context.serverUrl, context.serverName).catch(() => {}), 1000)
  renewed = false
  // asked first: the kept settings may name a transport (`httpType`) through which no answer would ever come
  const renewing = loadInitSettings().catch(() => {})
  const kept = locals.getObject('initSettings')
  if (kept.serverUrl === context.serverUrl) Object.assign(context, kept.settings)
  await renewing
}

let renewed = false
/** False while the deployment's settings are those of the last time, or none. */
export const settingsRenewed = () => renewed

async function loadInitSettings() {
  const { serverUrl } = context
  // before the login connects the VPN, nobody can answer
  const quiet = phone.isCutOff() || !!context.isUseVpn
  const answer = await http<Record<string, string>>({ method: 'get', url: '/sys/getInitSettings', quiet })
  // the user may have chosen another deployment in the meantime
  if (!ok(answer, '1') || !answer.t || serverUrl !== context.serverUrl) return
  const t = answer.t
  const image = t.platform_image ?? ''
  const settings = {
    httpType: t.system_app_http,
    index_app_rwxs: t.index_app_rwxs,
    httpTimeout: Number(t.system_app_http_timeout) || context.httpTimeout,
    serverStaticUrl: image,
    appDownloadUrl: `${image}/qav.apk`,
    helpDownloadUrl: `${image}/qav_help.doc`,
    arcgisMapServerUrl: t.index_map_vpn_service || t.index_map_service || '',
    noticeServerUrl: t.mpush_server_bind ?? '',
    weipaiServerUrl: t.weipai_pic_server,
    sys_rtmp_server: t.sys_rtmp_server,
    sys_rtmp_bufferTime: t.sys_rtmp_bufferTime,
    sys_rtmp_maxBufferTime: t.sys_rtmp_maxBufferTime,
    websocketurl: t.platform_imserver ?? '',
  }
  Object.assign(context, settings)
  renewed = true
  locals.setObject('initSettings', { serverUrl, settings })
}
