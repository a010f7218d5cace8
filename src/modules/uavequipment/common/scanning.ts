import { alert, loading } from '@/core/feedback'
import { refuseLabel } from '@/domain/material/labels'
import { scanCycle } from '@/domain/material/scanCycle'
import { askStore, waiting } from './service'

/** Where the device of a scanned code is, as `checkCodeByMaterial` answers it. */
export const deviceStatus = { inStore: '0', outside: '3' } as const
/** Where the devices of these codes are, for questions of the client's own: nobody has scanned them. */
export async function statusesOf(codes: readonly string[]) {
  const answers = codes.map(id => askStore('checkCodeByMaterial', { id }, { quiet: true }))
  return (await Promise.all(answers)).map(({ status }) => String(status))
}
const refusals: Record<string, string | undefined> = {
  '1': '二维码无效',
  '2': '二维码绑定的是货位',
  [deviceStatus.outside]: '设备不在库',
  '4': '二维码未被绑定',
  '-1': '二维码无效',
}
/** Whether a scanned code is that of a device in one of the `accepted` states. */
export async function checkCodeByMaterial(id: string, accepted: readonly string[] = [deviceStatus.inStore]) {
  const status = String((await askStore('checkCodeByMaterial', { id })).status)
  if (accepted.includes(status)) return true
  if (refusals[status]) refuseLabel(refusals[status])
  return false
}

const storeInRefusals: Record<string, string | undefined> = {
  2: '此二维码无效！',
  3: '此二维码未被绑定！',
  5: '二维码绑定的设备已在库！',
  6: '维修中无法入库！',
}
/** Whether a scanned code can be used for storing in: that of a device outside, or of a storage location. */
export async function checkCodeForMaterial(id: string) {
  const answer = await askStore('checkCodeForMaterial', { id })
  if (!answer) {
    refuseLabel('二维码无效')
    return false
  }
  const status = String(answer.status)
  if (storeInRefusals[status]) void alert('提示', storeInRefusals[status])
  const isDeviceOutside = status === '0'
  const isLocation = status === '4'
  return isDeviceOutside || isLocation
}

/** Scans one code after the other; those that `check` accepts are placed by the service. */
export const scanDevices = (check: (codeId: string) => Promise<boolean>, place: (codeId: string) => Promise<unknown>) =>
  scanCycle(async ({ id }) => (await loading(() => check(id))) && waiting(() => place(id)))
