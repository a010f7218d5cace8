import { companyConfig } from '@/domain/baseData/baseData'

// No server is known to speak this: see docs/servers/.

/** From how many metres on a tower cannot be chosen for a flight. Without this setting any can. */
export const uavXunShiTowerDistance = async () => Number(await companyConfig('uavXunShiTowerDistance')) || Infinity
