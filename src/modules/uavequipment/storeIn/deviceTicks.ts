import { reactive } from 'vue'
import { type DeviceRecord, filledRows, type ModelRow, rowName } from '../common/groups'

/**
 * Which devices are chosen. A model has a tick of its own, which ticks or unticks all its devices, and goes with the last of
 * their ticks. All ticks stay when the service returns the rows anew.
 */
export function deviceTicks(rows: () => readonly ModelRow[]) {
  const ticked = reactive({ devices: [] as string[], models: [] as string[] })
  const keyOf = (row: ModelRow) => `${row.modelId} ${rowName(row)}`
  const has = ({ id }: DeviceRecord) => ticked.devices.includes(id)
  const hasAll = (row: ModelRow) => ticked.models.includes(keyOf(row))
  function turn(kind: keyof typeof ticked, key: string, on = !ticked[kind].includes(key)) {
    ticked[kind] = [...ticked[kind].filter(other => other !== key), ...(on ? [key] : [])]
  }

  function turnOne({ id }: DeviceRecord, on?: boolean) {
    turn('devices', id, on)
    for (const row of rows()) if (!row.materialList?.some(has)) turn('models', keyOf(row), false)
  }
  function selectAll(row: ModelRow) {
    turn('models', keyOf(row))
    for (const { id } of row.materialList ?? []) turn('devices', id, hasAll(row))
  }
  return {
    /** For the form that keeps the ticks. */
    ticked,
    has,
    hasAll,
    num: (row: ModelRow) => row.materialList?.filter(has).length ?? 0,
    selectOne: (device: DeviceRecord) => turnOne(device),
    selectAll,
    /** Taps the tick of each model that has devices. */
    allButton: () => filledRows(rows()).forEach(selectAll),
    /** Removes the tick of a device that leaves its row. */
    forget: (device: DeviceRecord) => turnOne(device, false),
  }
}
