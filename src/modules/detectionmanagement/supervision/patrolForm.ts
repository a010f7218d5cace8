import { getNowFormatDate } from '@/core/dates'
import { asList } from '@/core/locals'
import { cleanNumber, type Field, textOf } from '@/kit/form'
import { detectionResults } from './assumed'
import type { Parameter, StoredRecord } from './requests'

/** A supervision record as it is filled in. */
export interface Form {
  detectionResult: string
  instructions: string
  detectionTime: string
  /** Of a stored record: "1" saved, "2" submitted. */
  status?: string
  /**
   * `value_<parameter id>` is the parameter's value. If it was chosen from a list, `name_<parameter id>` is the text of
   * that choice.
   */
  [key: `${'value' | 'name'}_${string}`]: string
}

function fieldOf(parameter: Parameter): Field<Form> {
  const { id, parameterName: label, parameterType, parameterUnit: unit, isRequired } = parameter
  const field = {
    key: `value_${id}`,
    label,
    required: String(isRequired) === '1',
    missing: `${label}不可为空！`,
  } as const
  const signed = unit === '℃'
  if (String(parameterType) === '5')
    return { ...field, unit, type: 'number', signed, clean: cleanNumber({ minus: signed }) }
  const items = asList(parameter.paramlValueList).map(({ name, pvalue }) => ({ label: name, value: textOf(pvalue) }))
  // if the server sends no options, the user types the value: otherwise a required parameter could not be filled in
  return items.length ? { ...field, items, labelKey: `name_${id}` } : { ...field, unit }
}
export const fieldsOf = (parameters: Parameter[]): Field<Form>[] => [
  ...parameters.map(fieldOf),
  { key: 'detectionResult', label: '检测结果', items: detectionResults },
  { key: 'instructions', label: '检测说明', type: 'area' },
]

/**
 * The form, filled from the saved record if there is one. The values in a record do not have the parameter's id, so
 * they are matched by the parameter's type and name.
 */
export function formOf(parameters: Parameter[], saved?: StoredRecord) {
  const form: Form = {
    detectionResult: textOf(saved?.detectionResult),
    instructions: saved?.instructions ?? '',
    detectionTime: textOf(saved?.detectionTime) || getNowFormatDate(),
    // "1" too where a saved record could not be loaded: a submitted one does not open in this form
    status: textOf(saved?.status ?? '1'),
  }
  for (const { id, parameterType, parameterName } of parameters) {
    const stored = asList(saved?.parametRecordList).findLast(
      value => textOf(value.parameterType) === textOf(parameterType) && value.parameterName === parameterName,
    )
    form[`value_${id}`] = textOf(stored?.parameterValue)
    form[`name_${id}`] = textOf(stored?.parameterValueStr)
  }
  return form
}
/** The parameters as they are sent: a value goes out as `parametersValue`, and comes back as `parameterValue`. */
export const filled = (parameters: Parameter[], form: Form): Parameter[] =>
  parameters.map(parameter => ({
    ...parameter,
    parametersValue: form[`value_${parameter.id}`],
    parametersValueStr: fieldOf(parameter).labelKey && form[`name_${parameter.id}`],
  }))
