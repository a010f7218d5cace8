import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { RequestFailed } from '@/core/http'
import { pickTree } from '@/kit/pick/pickTree'
import { type DeviceRecord, type ModelRow, rowName } from '../common/groups'
import { listOf, recordOf, waiting } from '../common/service'

interface Node {
  id: string
  label: string
  below?: Node[]
}
const deviceNode = ({ id, serialNo, tdCode }: DeviceRecord): Node => ({ id, label: serialNo || tdCode || id })
const rowNode = (row: ModelRow): Node => ({
  id: row.id ?? '',
  label: rowName(row),
  below: (row.materialList ?? []).map(deviceNode),
})

/** Lets the user tick devices among those that the service offers him, under their models. */
export async function chooseMatCode() {
  const rows = await waiting(() => listOf<ModelRow>('getMatCode', { userId: context.user.id }))
  const devices = new Map<string, DeviceRecord>()
  const picked = await pickTree<Node>({
    title: '二维码选择',
    roots: rows.map(rowNode),
    children: ({ below }) => below,
    leaf: ({ below }) => !below,
    label: ({ label }) => label,
    many: true,
    async taking({ id }) {
      const device = await recordOf<DeviceRecord>('choseMaterial', { id })
      if (device) return devices.set(id, device)
      void alert('提示', '未能取得该设备的信息，请重试！')
      throw new RequestFailed('choseMaterial', 200)
    },
  })
  return picked?.flatMap(({ node }) => devices.get(node.id) ?? []) ?? []
}

/** The rows with these devices under their models; one whose code is there already is not added twice. */
export function withDevices(given: readonly ModelRow[], devices: readonly DeviceRecord[]) {
  const rows = given.map(row => ({ ...row }))
  for (const device of devices) {
    const row = rows.find(other => rowName(other) === device.modelName)
    const isThere = row?.materialList?.some(({ tdCode }) => tdCode === device.tdCode)
    if (!row) rows.push({ id: device.modelId, materialName: device.modelName, materialList: [device] })
    else if (!isThere) row.materialList = [...(row.materialList ?? []), device]
  }
  return rows
}
