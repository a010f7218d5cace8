import type { Mode } from '@/domain/measure/measurementKinds'
import { measured, type Stored } from '../../../demo/acceptance/measurements'
import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

/** A record of the store with that code. */
const item =
  (guage: string, fits: (record: Stored) => boolean = () => true) =>
  (world: World) => ({
    item: measured(world, guage).find(({ record }) => fits(record))!.record,
    type: '2' as Mode,
  })

export const samples: Samples<typeof screens> = {
  editLineResistance: { params: item('1') },
  editTowerSlant: { params: item('2') },
  editTimeSpan: { params: item('3') },
  editTubeLine: { params: item('4') },
  editTubeLinedn: { params: item('4', ({ status }) => status === '3') },
  editFacheLine: { params: item('5') },
  editSolitaryLine: { params: item('5', ({ businessType }) => businessType === '1') },
  editFallochiLine: { params: item('6') },
  editBoltRate: { params: item('8') },
  editDetectionJcky: { params: item('9') },
  editJckyRecord: { params: item('9', ({ jckyRecord }) => !!jckyRecord) },
  editBasicInspect: { params: item('F', ({ result }) => result === '0') },
  basicInspectDetail: { params: item('F', ({ result }) => result === '0') },
}
