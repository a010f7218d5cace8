import { ref } from 'vue'
import { configItems, localDictItems, unitParts } from '@/domain/baseData/baseData'
import { groupsOf } from '@/domain/local/towerGroups'
import { towers } from '@/domain/local/towers'
import { openOfflineReport } from '../reports/openReport'
import { offlineVisit, patrolCamera } from '@/domain/offlineVisit/offlineVisit'
import { configuredReach, withSlack } from '@/domain/offlineVisit/reach'
import { closeWithTask } from '@/domain/visit/taskOfDay'
import { type CatalogueUnit, companyUnits, unitsNamed, type VisitUnit } from '@/domain/visit/unitList'
import { loadOnce } from '@/kit/load'
import { columnsOf, placeOf, type VisitParams } from './target'

/** All units that can be photographed: those of the dictionary that the company has configured, or else all parts. */
async function unitCatalogue(): Promise<CatalogueUnit[]> {
  const type = (await configItems('olvu_xunshi_zy')).find(item => item.dict_type)?.dict_type
  const items = type ? await localDictItems(type) : []
  return items.length ? items : (await unitParts()).map(part => ({ label: part.PART_NAME ?? '', value: part.ID }))
}
/** The company's units for this visit. Only those that are photographed before the check-in can be required. */
async function towerUnits(): Promise<VisitUnit[]> {
  const [catalogue, { before, after }] = await Promise.all([unitCatalogue(), companyUnits()])
  const units = [
    ...unitsNamed(catalogue, before).map(unit => ({
      ...unit,
      required: String(unit.required ?? '0'),
      beforeQiandao: '1',
    })),
    ...unitsNamed(catalogue, after).map(unit => ({ ...unit, required: '0', beforeQiandao: '0' })),
  ].map(unit => ({ ...unit, value: String(unit.value) }))
  return units.length ? units : [{ label: '拍照', value: '1', required: '0', beforeQiandao: '0' }]
}

/** The names of a tower that carries several circuits: each circuit has its own name for it. */
async function namesByCircuit(id: string) {
  const names: string[] = []
  for (const group of await groupsOf(id)) {
    // a tower may have come with several work groups
    const nameById = new Map((await towers.all({ id: group })).map(tower => [tower.id, tower.tower_name ?? '']))
    names.push(...nameById.values())
  }
  return names
}

/** The company's setting with the check-in distance for this work. */
function distanceCode(workContent?: string) {
  if (!workContent) return 'patrol_app_diatance'
  return workContent === '2' ? 'jiancha_diatance' : 'teshu_distance'
}

export function qianDao_offlineCtrl({ qianDaoTowerParams: target }: VisitParams) {
  const { id, tower_name = '', workContent, qiandaodistance } = target
  const code = distanceCode(workContent)
  const kind = target.richang_type === 2 ? { sspflag: '1', major: '2' } : { sspflag: '0', major: '1' }

  const visit = offlineVisit({
    ...placeOf(target),
    point: '杆塔',
    arrivalReach: () => configuredReach(code),
    checkInReach: async () => (qiandaodistance ? withSlack(qiandaodistance) : configuredReach(code)),
    columns: () => ({ ...columnsOf(target), ...kind, op_type: String(target.opType ?? 0) }),
    checkInPhoto: { itemid: id },
    photos: {
      units: towerUnits,
      camera: patrolCamera,
      watermarkText: unit => `${tower_name}(${unit.label})<br/>`,
      columns: () => ({ itemid: id }),
      // some units are photographed on the way, before the check-in; photos can be marked with a problem
      takesEarly: true,
      marks: true,
    },
    checkOut: {
      refusal(units) {
        const label = units.find(unit => unit.required === '1' && !unit.photoList.length)?.label
        if (label === undefined) return
        return { title: '巡视', text: `${label}必须拍摄一张以上照片！`, speak: `请先${label}进行拍照再进行签退操作！` }
      },
    },
  })
  closeWithTask(() => !!target.workIdForDay && !visit.state.visit)
  const circuits = ref<string[]>([])
  const circuitsLoading = loadOnce(async () => {
    circuits.value = await namesByCircuit(id)
  })
  return { visit, circuits, circuitsLoading, report: () => openOfflineReport(target) }
}
