import { loading, pick } from '@/core/feedback'
import { type DictItem, getDict } from '@/core/helpers'
import { type DateOptions, pickDate } from '@/kit/dates/pickDate'

/**
 * A form is a list of its fields: what each is called, how it is filled, and when it counts. FormFields.vue draws it,
 * `missing` checks it; a screen adds only what is its own.
 *
 *     const fields: Field<Tower>[] = [
 *       { key: 'towerNo', label: '杆塔编号', required: true },
 *       { key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE', labelKey: 'voltageGradeName' },
 *       { key: 'buildDate', label: '投运日期', date: {} },
 *     ]
 */
export interface Field<R = any> {
  key: keyof R & string
  label: string
  /** How a text is typed; without it, in one line. */
  type?: 'text' | 'area' | 'number' | 'digit' | 'tel' | 'password' | 'switch'
  /** Chosen from a dictionary: the value is stored under `key`, and the label, where the record has one, under `labelKey`. */
  dict?: string
  /** Chosen from rows fixed here. */
  items?: readonly DictItem[]
  /** Chosen in a way of its own; answers what changes in the record. */
  choose?: (record: R) => Promise<Partial<R> | undefined>
  date?: DateOptions
  /** The member that holds the text to show, when it is not `key`. */
  labelKey?: keyof R & string
  required?: boolean
  /** What is said when a required field is empty. */
  missing?: string
  placeholder?: string
  unit?: string
  maxLength?: number
  readonly?: boolean | ((record: R) => boolean)
  /** The field is there only when this holds. */
  when?: (record: R) => boolean
  /** What is wrong with the value it has now; shown in red below it. */
  fault?: (record: R) => string | undefined
  /** Runs after the user has changed it. */
  changed?: (record: R) => void
}

export const isChosen = (field: Field) => !!(field.dict || field.items || field.choose || field.date)
export const isReadonly = <R>(field: Field<R>, record: R) =>
  typeof field.readonly === 'function' ? field.readonly(record) : !!field.readonly
export const visible = <R>(fields: readonly Field<R>[], record: R) =>
  fields.filter(field => field.when?.(record) ?? true)

const empty = (value: unknown) => value === undefined || value === null || String(value).trim() === ''
/** The notice for the first required field that is empty; nothing when the form is complete. */
export function missing<R>(fields: readonly Field<R>[], record: R): string | undefined {
  const gap = visible(fields, record).find(field => field.required && empty(record[field.key]))
  return gap && (gap.missing ?? `${isChosen(gap) ? '请选择' : '请输入'}${gap.label}！`)
}

const dictionaries = new Map<string, Promise<DictItem[] | undefined>>()
/** The items of a field; a dictionary is asked for once while the client runs. */
export async function itemsOf(field: Field): Promise<readonly DictItem[] | undefined> {
  if (!field.dict) return field.items
  const key = field.dict
  if (!dictionaries.has(key)) dictionaries.set(key, getDict(key))
  const items = await dictionaries.get(key)!.catch(failure => (dictionaries.delete(key), Promise.reject(failure)))
  if (!items?.length) dictionaries.delete(key)
  return items
}
export const forgetDictionaries = () => dictionaries.clear()

/** Lets the user fill a field that is chosen, not typed. */
export async function fill<R extends Record<string, any>>(field: Field<R>, record: R) {
  let change: Partial<R> | undefined
  if (field.choose) change = await field.choose(record)
  else if (field.date) {
    const date = await pickDate({ title: field.label, value: record[field.key], ...field.date })
    if (date) change = { [field.key]: date } as Partial<R>
  } else {
    const items = await loading(() => itemsOf(field))
    const item = items && (await pick(field.label, items, one => one.label))
    if (item)
      change = { [field.key]: item.value, ...(field.labelKey && { [field.labelKey]: item.label }) } as Partial<R>
  }
  if (!change) return
  Object.assign(record, change)
  field.changed?.(record)
}

/** Yes or no, stored in words. */
export const yesNo = (key: string, label: string): Field => ({
  key,
  label,
  async choose() {
    const items = await loading(() => itemsOf({ key, label, dict: 'JCGL_YES_NO' }))
    const item = items && (await pick(label, items, one => one.label))
    return item && { [key]: item.label }
  },
})

/** What a chosen field shows: the stored label, else the label of the stored value. */
export function shownText<R extends Record<string, any>>(field: Field<R>, record: R, items?: readonly DictItem[]) {
  const label = field.labelKey && record[field.labelKey]
  if (!empty(label)) return String(label)
  const value = record[field.key]
  return items?.find(item => String(item.value) === String(value))?.label ?? (empty(value) ? '' : String(value))
}
