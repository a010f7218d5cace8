import { locals } from './locals'

declare module './locals' {
  interface Stored {
    /** The file as it was read last, for a start without a network. */
    installation: Installation
  }
}

/**
 * What an installation must say because no server can: where the list of deployments lies, and how the VPN is reached.
 * It is a file beside the client's page, so that one build serves every office and holds no secret of any.
 */
interface Installation {
  fileServerUrl: string
  /** The addresses of the VPN, tried in this order. */
  vpnUrlArray: string[]
  vpnPassword: string
  /** True on a private network without the public map service. */
  isZhuanWang: boolean
  /** Where the drawings of towers lie; empty when they are on the static file server. */
  drawingServerUrl: string
  /** The id of a company whose plan and task statistics show its 220kV lines unless another level is asked for. */
  companyOf220kV: string
  /** "0": when the first day of a periodic task is picked, its last day follows. */
  renwuxiadaDateCfgSetting?: string
  /** A map service of satellite pictures, which the maps of tracks can switch to. */
  satelliteMapUrl?: string
  /** What the globe page shows. */
  globe?: GlobeSettings
  /** The outside service that gives the weather at the start of a day's maintenance. */
  weather?: { url: string; appid: string; appsecret: string }
}
type Degrees = [longitude: number, latitude: number]
export interface GlobeSettings {
  /** Holds `terrain/` and `img/`. */
  dataUrl?: string
  /** Holds `pnts/`. */
  pointCloudUrl?: string
  overview?: Degrees
  tower?: Degrees
  /** The line's name, the tower's number and "#". */
  label?: string
}
const defaults: Installation = {
  fileServerUrl: '',
  vpnUrlArray: [],
  vpnPassword: '',
  isZhuanWang: false,
  drawingServerUrl: '',
  companyOf220kV: '',
}

let loaded: Promise<Installation> | undefined
export function installation(): Promise<Installation> {
  loaded ??= load()
  return loaded.catch(() => {
    // the next call reads the file again: the phone may just have been without a connection
    loaded = undefined
    return { ...defaults, ...locals.getObject('installation') }
  })
}
async function load() {
  const answer = await fetch('./installation.json', { cache: 'no-cache' })
  if (!answer.ok) throw new Error(`installation.json: ${answer.status}`)
  const settings: Installation = { ...defaults, ...(await answer.json()) }
  try {
    // the secrets are of no use without a network, and are not left lying about
    locals.setObject('installation', { ...settings, vpnPassword: '', weather: undefined })
  } catch {
    // a full phone works with what it has just read
  }
  return settings
}
/** For tests: as if the file had held these settings. */
export function setInstallation(settings: Partial<Installation>) {
  loaded = Promise.resolve({ ...defaults, ...settings })
}
