import type { Guage } from '@/domain/measure/kinds'
import { addYsDefect, defectExtras } from './defects'
import { measuredFor, whenMeasured } from './measurements'
import { spanOf } from './newLine'
import { labelOf } from '../world'

// A measurement that has failed raises a defect, which goes into review and brings its measurements with it.

const kinds: Record<Guage, [list: string, name: string]> = {
  1: ['detectionClresistanceList', '接地电阻'],
  2: ['towerSlantList', '杆塔倾斜'],
  3: ['timeSpanList', '次档距'],
  4: ['tubeLineList', '压接尺寸'],
  5: ['facheLineList', '弧垂'],
  6: ['fallochiLineList', '弧垂'],
  8: ['boltRateList', '螺栓紧固率'],
  9: ['detectionJckyList', '交叉跨越距离'],
  F: ['basicInspectList', '基础检查'],
}

whenMeasured((world, one) => {
  if (!one.failed || one.defectId) return
  const { guage, record, userId: recordUserId } = one
  const tower = world.tower(spanOf(world, record.towerId)?.startTower ?? record.towerId)!
  // the phases of a span are measured one by one
  const phase =
    labelOf(world, 'olvu_xs_log_climax', record.phase) || labelOf(world, 'install_phase_type', record.installPhase)
  const recordFinishRemarks = `${tower.lineName}${tower.towerNo}${phase ?? ''}${kinds[guage as Guage][1]}不合格`
  one.defectId = world.newId()
  addYsDefect(world, { id: one.defectId, recordUserId, recordTower: tower.id, stage: '1', guage, recordFinishRemarks })
})

defectExtras.push((world, { id, guage = '' }) =>
  guage in kinds ? { [kinds[guage as Guage][0]]: measuredFor(world, guage, id) } : {},
)
