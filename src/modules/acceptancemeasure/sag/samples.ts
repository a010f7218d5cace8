import { measured } from '../../../../demo/acceptance/measurements'
import type { World } from '../../../../demo/world'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const stored = (guage: string, businessType?: string) => ({
  params: (world: World) => ({
    item: measured(world, guage).find(({ record }) => record.businessType === businessType)!.record,
    type: '2' as const,
  }),
})
export const samples: Samples<typeof screens> = {
  editFacheLine: stored('5'),
  editSolitaryLine: stored('5', '1'),
  editFallochiLine: stored('6'),
}
