import { alert } from '@/core/feedback'
import { partTemplates } from '@/domain/baseData/baseData'
import { flightParts, modelParts } from '@/domain/baseData/baseTables'
import type { OfflineTower } from '@/domain/flight/planProgress'

// Without a network a tower's parts come from the template of its type.

/** The grades of direct current, with their names in the templates. */
const signedGrades: Record<string, string | undefined> = { '510kV': '±500kV', '800kV': '±800kV', '1100kV': '±1100kV' }
/** The template for the other circuit of a tower that carries two. */
const otherCircuitKey = 'sh_tt_parts'

type Typed = Pick<OfflineTower, 'voltageGrade' | 'ttshFlag' | 'towerProp'>
/**
 * The name of a tower's template: voltage, current, circuits and structure, as "750kV-jl-dh-zx". A tower without a
 * template gets that of 220 kV.
 */
export function towerTypeKey(tower: Typed, templates: readonly (string | undefined)[], hasSignedGrades = false) {
  const { voltageGrade = '', ttshFlag, towerProp } = tower
  const isSigned = hasSignedGrades && Object.values(signedGrades).includes(voltageGrade)
  const directGrade = isSigned ? voltageGrade : signedGrades[voltageGrade]
  const current = directGrade ? 'zl' : 'jl'
  const kind = [current, ttshFlag === '1' ? 'sh' : 'dh', towerProp === '2' ? 'nz' : 'zx'].join('-')
  const key = `${directGrade ?? voltageGrade}-${kind}`
  return templates.includes(key) ? key : `220kV-${kind}`
}

async function selectParts(key: string) {
  const model = (await partTemplates()).find(template => template.TOWER_TYPE === key)
  const parts = await modelParts.all({ TOWER_TYPE_ID: model?.ID }, { order: 'PART_SORT, rowid' })
  const library = await flightParts.all({ ID: parts.map(part => part.INSPECT_RULE_ID) })
  return parts.map(({ INSPECT_RULE_ID: value, PART_SORT: sort }) => ({
    value,
    label: library.find(part => part.ID === value)?.PART_NAME,
    sort,
  }))
}
const sides: Record<string, string | undefined> = { 左: '1', 右: '2' }
/** Adds the side of a part, whose label may begin with 左 or 右. */
const withSide = <Part extends { label?: string }>(part: Part) => ({
  ...part,
  types: sides[(part.label ?? '').replace(' ', '').charAt(0)],
})

/** The towers, each with its parts; nothing, and a message, when one of them has no template. */
export async function getSelectTowers(chosen: OfflineTower[], hasSignedGrades?: boolean) {
  const templates = (await partTemplates()).map(model => model.TOWER_TYPE)
  const towers = []
  for (const tower of chosen) {
    const key = towerTypeKey(tower, templates, hasSignedGrades)
    const opParts = await selectParts(key)
    const opParts_tt = tower.ttshFlag === '1' ? await selectParts(otherCircuitKey) : undefined
    if (!opParts.length || opParts_tt?.length === 0) {
      const lacking = opParts.length ? otherCircuitKey : key
      return void alert('温馨提示', `${tower.tower_name}缺少部件模板(${lacking})，请联网后在“离线数据”更新基础数据`)
    }
    towers.push(opParts_tt ? { ...tower, opParts: opParts.map(withSide), opParts_tt } : { ...tower, opParts })
  }
  return towers
}
