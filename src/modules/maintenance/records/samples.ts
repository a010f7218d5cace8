import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'zhouqiang'
const onSheet = { as, params: { item: { rwdId: 'rwd-work' } } }
const stored = (id: string) => ({ as, params: { item: { id } } })
export const samples: Samples<typeof screens> = {
  workSign: { as, params: { item: 'lightning-1', messageId: 'm-1' } },
  workLightningList: onSheet,
  workLightningDetail: onSheet,
  selectworkLightningDetail: stored('lightning-1'),
  workDeviceDemolitionAdd: onSheet,
  workDeviceDemolitionOneXiangqing: stored('removal-1'),
  workDeviceInstallAdd: onSheet,
  workDeviceInstallOneXiangqing: stored('installation-1'),
  lineXRayScanningAdd: onSheet,
  lineXRayScanningOneXiangqing: stored('xRay-1'),
}
