import { companyConfig } from '@/domain/baseData/baseData'

// No server is known to speak this: see docs/servers/.

/** The distance in metres from which a tower cannot be chosen for a flight. Without this setting every tower can. */
export const uavXunShiTowerDistance = async () => Number(await companyConfig('uavXunShiTowerDistance')) || Infinity
