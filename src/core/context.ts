import { reactive } from 'vue'

/** A person of the line office, as the server returns the record at login. */
export interface User {
  id: string
  loginName: string
  empName: string
  empCode: string
  status?: string | number
  companyId?: string
  companyName?: string
  company?: { id: string; name: string }
  /** The work team; its id is the team id of most requests. */
  office?: { id: string; name: string; shudihua?: string }
  deptId?: string
  deptName?: string
  deptIds?: string[]
  deptNames?: string[]
  positionId?: string | number
  positionName?: string
  roleEname?: string
  userPosition?: string
  mobileNumber?: string
  photo?: string
  avatar?: string
  pthotsStatus?: string
  messageFlag?: string
  /** Added by the client: milliseconds of the last login by password or face. */
  loginTime?: number
  /** Added by the client: the VPN address the login went through, empty for a direct one. */
  vpnAddress?: string
}

/**
 * The application context: the one object that every screen sees. It holds the session, the deployment, and the few
 * things that outlive screens (a remembered tab, a filter); what a screen opens with is its parameter. A feature
 * declares its member beside its code, and it is gone after the logout:
 *
 *     declare module '@/core/context' { interface Context { xunshiurl?: string } }
 */
export interface Context {
  /** The logged-in user; an empty record when nobody is. */
  user: User
  pushId: string
  /** VPN address of the session, empty for a direct one. */
  currentAddress: string
  /** How many risks a patrol screen shows per tower. */
  setting_dangernum: number
  /** Whether the phone has a network, from the start on. */
  internetStatus?: boolean
  /**
   * True from the start until a server has answered, or the user has come back to the app. If it stays true for some
   * seconds, the servers count as silent, and the user may be offered offline mode.
   */
  serverFlag: boolean
  /**
   * Set while a native screen (navigation, track recording, video) lies in front of the client. Nothing reads it yet: such a
   * screen opens without it too.
   */
  isDaohang?: boolean

  // the chosen deployment
  city: string
  serverUrl: string
  serveIP: string
  servePort: string
  serverName: string
  isUseVpn: string
  provincial: string

  // the init settings of the deployment
  httpType: string | number
  httpTimeout: number
  serverStaticUrl: string
  helpDownloadUrl: string
  arcgisMapServerUrl: string
  noticeServerUrl: string
  sys_rtmp_server?: string
  sys_rtmp_bufferTime?: string
  sys_rtmp_maxBufferTime?: string
  /** Address of the instant-messaging server. */
  websocketurl: string

  // what a deployment names besides: no screen reads it yet, and it stays for those that will, as `offered.ts` does
  serverUrlAuth: string
  /** The `_type` of the servers in use: "production". */
  netWorkType?: string
  index_app_rwxs?: string
  appDownloadUrl: string
  weipaiServerUrl?: string
}

/** What holds until a deployment has sent its init settings. */
export const noInitSettings = {
  httpType: 1,
  httpTimeout: 15000,
  index_app_rwxs: undefined,
  serverStaticUrl: '',
  appDownloadUrl: '',
  helpDownloadUrl: '',
  arcgisMapServerUrl: '',
  noticeServerUrl: '',
  weipaiServerUrl: undefined,
  sys_rtmp_server: undefined,
  sys_rtmp_bufferTime: undefined,
  sys_rtmp_maxBufferTime: undefined,
  websocketurl: '',
}
const atStart = () => ({
  user: {} as User,
  pushId: '',
  currentAddress: '',
  setting_dangernum: 2,
  serverFlag: true,
  city: '',
  serverUrl: '',
  serverUrlAuth: '',
  serveIP: '',
  servePort: '',
  serverName: '',
  isUseVpn: '',
  provincial: '',
  ...noInitSettings,
})
export const context = reactive(atStart()) as Context
/** The same for what a list remembers under a name of its own: its tab, or its conditions. */
export const remembered = context as unknown as Record<string, unknown>

const lasting = new Set<string>(Object.keys(atStart()))
/** Names members that belong to the phone or the deployment. All others are the user's, and go with the logout. */
export const keptAtLogout = (...members: (keyof Context)[]) => members.forEach(member => lasting.add(member))
keptAtLogout('internetStatus', 'netWorkType')

const forgetters = new Set<() => void>()
/** For whoever keeps something of the user outside the context: a cache, a store, a connection. */
export const onLogout = (forget: () => void) => void forgetters.add(forget)
/** Leaves nothing of the user for the next one. */
export function forgetUser() {
  for (const member of Object.keys(context)) if (!lasting.has(member)) Reflect.deleteProperty(context, member)
  context.user = {} as User
  context.pushId = ''
  for (const forget of forgetters) forget()
}

/** True when the main server of the chosen deployment is a provincial one. */
export const isProvincial = () => context.provincial === '1'
/** Whose a file or a draft on this phone is: one user's, on one deployment. */
export const account = (userId = context.user.id) => `${userId}@${context.serverUrl}`
