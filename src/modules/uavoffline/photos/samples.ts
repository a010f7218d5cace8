import { flightSample } from '../../../../test/flightRows'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  jxUavDetail_offline: flightSample('uavRecordItem', { id: 'offline-photos-1', tower: 11, spare_tab1: '1' }),
  uavProvincialRecordDetail_offline: flightSample(
    'uavRecordItem',
    { id: 'offline-photos-2', tower: 11, spare_tab1: '1', onDrone: 1 },
    'gaolin',
  ),
}
