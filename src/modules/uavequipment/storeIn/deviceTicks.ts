import { reactive } from 'vue'
import { type DeviceRecord, filledRows, type ModelRow, rowName } from '../common/groups'

/**
 * Which devices are chosen. Each model has a tick of its own that takes all its devices along; a tap on a device leaves
 * it as it is. They hold also when the service has answered the rows anew.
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
    /** Turns each model by its own tick; one without devices shows none. */
    allButton: () => filledRows(rows()).forEach(selectAll),
    /**
     * A device that is taken out of its row comes back without its tick, and so does a model that it was the last of.
     */
    forget(row: ModelRow, { id }: DeviceRecord) {
      devices.delete(id)
      if (row.materialList?.every(device => device.id === id)) models.delete(keyOf(row))
    },
  }
}
