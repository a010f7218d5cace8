import { reactive } from 'vue'
import { type DeviceRecord, filledRows, type ModelRow, rowName } from '../common/groups'

/**
 * Which devices are chosen. A model has a tick of its own, which ticks or unticks all its devices; a tap on a device
 * does not change it. All ticks stay when the service returns the rows anew.
 */
export function deviceTicks(rows: () => readonly ModelRow[]) {
  const devices = reactive(new Set<string>())
  const models = reactive(new Set<string>())
  const keyOf = (row: ModelRow) => `${row.modelId} ${rowName(row)}`
  const has = ({ id }: DeviceRecord) => devices.has(id)
  function turn(ticks: Set<string>, key: string, on = !ticks.has(key)) {
    if (on) ticks.add(key)
    else ticks.delete(key)
  }

  function selectAll(row: ModelRow) {
    turn(models, keyOf(row))
    for (const { id } of row.materialList ?? []) turn(devices, id, models.has(keyOf(row)))
  }
  return {
    has,
    hasAll: (row: ModelRow) => models.has(keyOf(row)),
    num: (row: ModelRow) => row.materialList?.filter(has).length ?? 0,
    selectOne: ({ id }: DeviceRecord) => turn(devices, id),
    selectAll,
    /** Taps the tick of each model that has devices. */
    allButton: () => filledRows(rows()).forEach(selectAll),
    /** Removes the tick of a device that leaves its row. When the last device leaves, the model's tick goes too. */
    forget(row: ModelRow, { id }: DeviceRecord) {
      devices.delete(id)
      if (row.materialList?.every(device => device.id === id)) models.delete(keyOf(row))
    },
  }
}
