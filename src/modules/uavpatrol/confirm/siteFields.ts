import { alert, openPopup } from '@/core/feedback'
import type { FlightPlan } from '@/domain/flight/dayPlan'
import type { Field } from '@/kit/form'
import { pickMany, pickOne } from '@/kit/pick/pickRows'
import { type Device, loadDevice } from './requests'

export const blankSite = () => ({
  weather: '',
  windScale: '',
  isAffectFlight: '',
  isApplyAirspace: '',
  otherProblems: '',
  flyDevice: '',
})
/** What a pilot says of the site, in the words that the servers are sent. */
export type Site = ReturnType<typeof blankSite>

const skies = [
  {
    key: 'weather',
    label: '现场天气',
    missing: '请选择现场天气情况！',
    names: '晴天 多云 雷阵雨 小雨 中雨 大雨 暴雨 小雪 中雪 暴雪 沙尘暴 雾霾 扬沙 强沙尘暴'.split(' '),
  },
  {
    key: 'windScale',
    label: '现场风力',
    missing: '请选择现场风力等级！',
    names: Array.from({ length: 18 }, (_, force) => `${force}级`),
  },
] as const

/** The fields for weather and wind. When several can be chosen, each is followed by ";". */
export const skyFields = (choice: 'one' | 'several') =>
  skies.map(({ names, ...field }): Field<Site> => ({
    ...field,
    required: true,
    async choose(site) {
      const chosen = site[field.key].split(';').filter(Boolean)
      const list = { title: field.label, rows: names, label: (name: string) => name, chosen }
      const text =
        choice === 'one'
          ? await pickOne(list)
          : (await pickMany({ ...list, mayBeNone: true }))?.map(name => `${name};`).join('')
      return text === undefined ? undefined : { [field.key]: text }
    },
  }))

export const effect: Field<Site> = {
  key: 'isAffectFlight',
  label: '是否影响飞行',
  type: 'radio',
  required: true,
  items: ['否', '是'].map(value => ({ value, label: value })),
}
export const otherProblems: Field<Site> = {
  key: 'otherProblems',
  label: '其他问题',
  type: 'area',
  required: true,
  missing: '请输入其他问题描述！',
  usual: '无',
}

export interface AirspaceChoice {
  option?: string
  reason?: string
}
export const airspace: Field<Site> = {
  key: 'isApplyAirspace',
  label: '是否申请空域',
  required: true,
  async choose() {
    const choice = await openPopup<AirspaceChoice>(() => import('./AirspaceSheet.vue'))
    if (!choice) return
    const { option, reason } = choice
    if (option === '空域申请') return { isApplyAirspace: option }
    if (option && reason) return { isApplyAirspace: `${option}:${reason}` }
    void alert('提示', option ? '请输入空域取消原因' : '请选择是否申请空域')
  },
}

export const flyDevice = (plan: FlightPlan): Field<Site> => ({
  key: 'flyDevice',
  label: '起飞设备',
  async choose(site) {
    const code = (device: Device) => device.materialCode
    const devices = await pickMany<Device>({
      title: '起飞设备',
      placeholder: '输入设备编号查找',
      pages: async (_pageNo, search) => ({ rows: await loadDevice(plan, search), more: false }),
      label: code,
      idOf: code,
      chosen: site.flyDevice.split(',').flatMap(materialCode => (materialCode ? [{ materialCode }] : [])),
      mayBeNone: true,
    })
    return devices && { flyDevice: devices.map(code).join(',') }
  },
})
