import { account, context } from '@/core/context'
import { alert, choose, confirm, loading } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList, locals } from '@/core/locals'
import { checkTower } from '@/domain/detection/sameTower'
import { detectionPlaces, placeFields, type PlaceSource } from '@/domain/pick/lineTower'
import { personField } from '@/domain/pick/staff'
import { notYet } from '@/kit/dates/format'
import type { Field } from '@/kit/form'
import { pickMany } from '@/kit/pick/pickRows'
import { orLastFound } from '@/kit/load'
import type { Part } from '../frame/formTable'
import type { Item, Key, StandardRecord } from './records'

type StandardField = Field<StandardRecord>

/** A field without which the record is not saved. */
export const required = <R>(field: Field<R>): Field<R> => ({ required: true, missing: `${field.label}必填`, ...field })
/** A field for a code from a dictionary. The record has the code's label under the same name with "Str". */
export const coded = (key: Key, label: string, dict: string): StandardField => ({
  key,
  label,
  dict,
  labelKey: `${key}Str` as Key,
  title: '',
})

// ---- where, when, who -------------------------------------------------------------------------------------------

interface Place {
  source?: PlaceSource<StandardRecord>
  line?: Partial<StandardField>
  tower?: Partial<StandardField>
}
/** The fields for voltage grade, line and tower. */
export const place = ({ source = detectionPlaces, line, tower }: Place = {}) =>
  placeFields<StandardRecord>({
    source,
    // once a line is chosen, the choice of its tower opens by itself
    follows: 'tower',
    grade: required(coded('voltageGrade', '电压等级', 'VOLTAGE_GRADE')),
    line: required({ key: 'lineId', labelKey: 'lineName', label: '线路名称', ...line }),
    tower: {
      ...required({
        key: 'towerId',
        labelKey: 'towerNo',
        label: '杆塔号',
        ...tower,
        empties: ['towerName', ...(tower?.empties ?? [])],
      }),
      tooEarly: '请先选线路名称！',
    },
  })

/**
 * The fields for a tower and for the other circuit that it may carry, and the request that finds that circuit.
 * `labelKey` is the member for the label of `isTtsh`.
 */
export function sameTower(labelKey: 'isTtshStr' | 'isTtshName') {
  const towerChosen = (record: StandardRecord, earlier?: boolean) =>
    checkTower(record, earlier, circuit => ({
      isTtsh: circuit.isSameTower,
      [labelKey]: circuit.isSameTowerName,
      lineTtId: circuit.supperLineId,
      lineTtName: circuit.supperLineName,
      towerTtId: circuit.supperTowerId,
      towerTtNo: circuit.supperTowerNo,
    }))
  const ifShared = { readonly: true, when: (record: StandardRecord) => String(record.isTtsh) === '1' }
  const fields: StandardField[] = [
    ...place({
      tower: {
        empties: ['isTtsh', labelKey, 'lineTtId', 'lineTtName', 'towerTtId', 'towerTtNo'],
        changed: towerChosen,
      },
    }),
    { key: 'isTtsh', labelKey, label: '是否同塔', dict: 'yes_no', readonly: true, when: record => !!record.isTtsh },
    { key: 'lineTtId', labelKey: 'lineTtName', label: '同塔线路', ...ifShared },
    { key: 'towerTtId', labelKey: 'towerTtNo', label: '同塔杆塔', ...ifShared },
  ]
  return { towerChosen, fields }
}

export const detectDate = required<StandardRecord>({
  key: 'detectDate',
  label: '检测时间',
  date: {},
  caution: record => notYet(record.detectDate),
})
/** The station that the server has put into the record, under either name; without one, the user's own. */
export const stationOf = ({ officeId, office }: StandardRecord) =>
  officeId || office?.id || (context.user.office?.id ?? context.user.deptId)
declare module '@/core/locals' {
  interface Stored {
    /** Under the account: whom the user has last chosen for each station. */
    [key: `detectionManagers_${string}`]: Record<string, Pick<StandardRecord, 'managerId' | 'managerName'> | undefined>
  }
}
const managersKey = () => `detectionManagers_${account()}` as const
/** Mostly the same colleague supervises the next detection too. */
export const usualManager = (record: StandardRecord) => locals.getObject(managersKey())[stationOf(record) ?? '']
export const manager = required(
  personField<StandardRecord>({
    key: 'managerId',
    labelKey: 'managerName',
    label: '管控人员',
    title: '',
    station: stationOf,
    nobody: '人员加载中或运检站下没人',
    changed({ managerId, managerName, ...record }) {
      const station = stationOf(record) ?? ''
      locals.setObject(managersKey(), { ...locals.getObject(managersKey()), [station]: { managerId, managerName } })
    },
  }),
)
export const ifhg = required(coded('ifhg', '是否合格', 'IFHG'))

/** The insulator models that are kept for a tower; when there are none the user is told, and nothing is offered. */
export async function insulatorModels(towerId?: string) {
  const url = '/olvuDetectionYmjc/jyzXhTreeData'
  const ask = () => httpBare<{ id: string; name: string }[]>({ method: 'post', url, params: { towerId } }).then(asList)
  const models = await orLastFound(`insulators_${towerId}`, ask)
  return models.length ? models : void confirm('提示信息', '该杆塔下未维护绝缘子或绝缘子型号')
}

// ---- the items of a check ---------------------------------------------------------------------------------------

/** Lets the user tick preset remarks; returns them in the list's order, each followed by ";". */
async function getMrRemark(title: string, type: string, sbType: string) {
  const url = '/olvuDetectionZxjc/remarkData'
  // an empty list, as of a refusal, does not replace what was last found
  const ask = () => httpBare<{ name: string }[]>({ method: 'post', url, params: { type, sbType } }).then(asList)
  // an older client has kept the refusal itself
  const rows = asList(await loading(() => orLastFound(`remarks_${type}_${sbType}`, ask)))
  const ticked = await pickMany({
    title,
    rows,
    label: row => row.name,
    empty: '暂无记录',
    tellBy: text => alert(text, ''),
  })
  if (!ticked) return
  return rows.flatMap(row => (ticked.includes(row) ? `${row.name};` : [])).join('')
}

interface Check {
  /** What is asked of each item, and the dictionary of the answers. */
  question: string
  dict: string
  remarkType: string
  changed?: StandardField['changed']
}
/** A part for each item that is looked at: whether it is in order, preset remarks, one photo. */
export const checkItems = (check: Check, items: [item: Item, name: string, sbType: string][]) =>
  items.map(([item, name, sbType]): Part<StandardRecord> => {
    const remarks = `${item}Remarks` as const
    const flag = coded(`${item}Isnomal`, check.question, check.dict)
    return {
      title: name,
      photo: `${item}ImgUrl`,
      fields: [
        required({ ...flag, of: name, missing: `${name}${check.question}必填`, changed: check.changed }),
        {
          key: remarks,
          label: '情况说明',
          of: name,
          async choose(record) {
            // in the list at least one remark has to be ticked: only "清空" takes the last one away
            if (record[remarks]) {
              const way = await choose(name, [{ text: '重新选择' }, { text: '清空' }])
              if (way === undefined) return
              if (way === 1) return { [remarks]: '' }
            }
            const text = await getMrRemark(name, check.remarkType, sbType)
            return text ? { [remarks]: text } : undefined
          },
        },
      ],
    }
  })
