import { http } from '@/core/http'
import type { DeviceRecord, ModelRecord } from './groups'
import { equipmentRequest } from './service'

// A draft keeps models and devices as they were when they were chosen. When it comes back, each is looked up by its id.

/**
 * Takes over what the service says of a record now. If no answer comes, the record stays as it was.
 */
async function refresh<R extends { id: string }>(operation: string, record: R, entered: readonly (keyof R)[] = []) {
  const request = { ...equipmentRequest(operation, { params: { id: record.id } }), timeout: 5000 }
  const answer = await http<Partial<R> | undefined>(request).catch(() => undefined)
  const members = Object.entries(answer?.t ?? {})
  const replaced = members.filter(([key]) => key in record && !entered.includes(key as keyof R))
  Object.assign(record, Object.fromEntries(replaced))
}
/** A model keeps its count, which the user has entered, and its type, which may be that of a set. */
export const refreshModels = (models: readonly ModelRecord[]) =>
  Promise.all(models.map(model => refresh('getParentTypeName', model, ['materialNum', 'typeName', 'typeId'])))
export const refreshDevices = (devices: readonly DeviceRecord[]) =>
  Promise.all(devices.map(device => refresh('choseMaterial', device)))
