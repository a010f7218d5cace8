import { type Check, nameRow } from '@/kit/form'

/** A model of the catalogue. Whatever else the service says of it is kept, and sent back as it came. */
export interface ModelRecord {
  id: string
  materialName?: string
  typeName?: string
  typeId?: string
  /** How many pieces. */
  materialNum?: number | string
  /** How many were granted. */
  approvalNum?: number | string
}
/** The models of one type. */
export interface TypeGroup<M extends ModelRecord = ModelRecord> {
  typeName?: string
  typeId?: string
  modelList: M[]
}
/** One device, bound to a code. */
export interface DeviceRecord {
  id: string
  tdCode?: string
  serialNo?: string
  modelId?: string
  modelName?: string
  /** The storage location in which it lies, if any. */
  areaId?: string
  /** The name of the storage location. */
  name?: string
}
/** The devices of one model. Some lists name it by `modelName`, others by `materialName`. */
export interface ModelRow {
  id?: string
  modelId?: string
  modelName?: string
  materialName?: string
  materialList?: DeviceRecord[]
}
/** A row of what is issued, or to be issued; consumables have a number in place of devices. */
export interface IssuedRow extends ModelRow {
  /** How many were granted. */
  approvalNum?: number | string
  materialNum?: number | string | null
}
export const rowName = ({ modelName, materialName }: ModelRow) => modelName ?? materialName ?? ''

function groupOf<M extends ModelRecord>(groups: TypeGroup<M>[], { typeName, typeId }: M) {
  const group = groups.find(other => other.typeName === typeName)
  if (group) return group
  groups.push(nameRow({ typeName, typeId, modelList: [] }, typeName))
  // read from the list again, which makes it reactive: a page would not see changes to the object that was pushed
  return groups[groups.length - 1]
}
/** Models under their types, which stand in the order in which they first occur. */
export function groupByType<M extends ModelRecord>(models: readonly M[]) {
  const groups: TypeGroup<M>[] = []
  for (const model of models) groupOf(groups, model).modelList.push(model)
  return groups
}
/** Adds models to their types. If a type already has a model of that name, this model stays, with its count. */
export function addModels<M extends ModelRecord>(groups: TypeGroup<M>[], models: readonly M[]) {
  for (const model of models) {
    const { modelList } = groupOf(groups, model)
    if (!modelList.some(other => other.materialName === model.materialName)) modelList.push(model)
  }
}
/** Removes this entry only: the same model may also stand under the type of a set. */
export function removeModel<M extends ModelRecord>(groups: TypeGroup<M>[], model: M) {
  for (const group of groups) group.modelList = group.modelList.filter(other => other !== model)
  groups.splice(0, Infinity, ...groups.filter(group => group.modelList.length))
}
/** Checks that there are models, and that each has a count. */
export const modelChecks = (groups: readonly TypeGroup[], none: string, noCount: string): Check[] => [
  [!groups.length, none],
  [groups.some(({ modelList }) => modelList.some(model => !(Number(model.materialNum) > 0))), noCount],
]

/** Takes a device out of its row. */
export function removeDevice(row: ModelRow, { id }: DeviceRecord) {
  row.materialList = row.materialList?.filter(device => device.id !== id)
}
/** The rows that have a device. */
export const filledRows = <R extends ModelRow>(rows: readonly R[]) => rows.filter(row => row.materialList?.length)
