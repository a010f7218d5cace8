import { addYsDefect, defectExtras } from './defects'
import { inDefects, measuredFor, whenMeasured } from './measurements'
import { spanOf } from './newLine'
import { labelOf } from '../world'

// A measurement that has failed raises a defect, which goes into review and brings its measurements with it.

whenMeasured((world, one) => {
  if (!one.failed || one.defectId) return
  const { guage, record, userId: recordUserId } = one
  const tower = world.tower(spanOf(world, record.towerId)?.startTower ?? record.towerId)!
  // the phases of a span are measured one by one
  const phase =
    labelOf(world, 'olvu_xs_log_climax', record.phase) || labelOf(world, 'install_phase_type', record.installPhase)
  const recordFinishRemarks = `${tower.lineName}${tower.towerNo}${phase ?? ''}${inDefects[guage][1]}不合格`
  one.defectId = world.newId()
  addYsDefect(world, { id: one.defectId, recordUserId, recordTower: tower.id, stage: '1', guage, recordFinishRemarks })
})

defectExtras.push((world, { id, guage = '' }) =>
  guage in inDefects ? { [inDefects[guage][0]]: measuredFor(world, guage, id) } : {},
)
