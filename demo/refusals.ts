import { no } from './answers'

/** The status with which a family of requests refuses, where each of its requests has the same one for success. */
const statuses = {
  '0': `acceptancePlan across appTowerModify bemrDefectRecord boltRate detectionJcky facheLineApp faultPatrol kaoqin
    offline olvuDetectionJcky olvuHiddenDangerYJ olvuJobRec olvuTimeSpan olvuTubeLine patrolRecord security
    uavPlanWorkTicketwh Wjcy xunjian`,
  '1': `baseChange dsjBileiqi dsjDaoxian dsjGroundLine dsjHardware dsjInsulator dsjLineAssesso dsjOnlineMonitor
    dsjTzApply flowSign jxgl MeterialCKrecord olvuApplyApp olvuDetectionLzjc olvuDetectionRroblem olvuScribblings
    taiZhang uav User`,
}
/** Requests that refuse with "1", whatever their family does. */
const own = /\/(insertDefect|upDefect|insertHazard|updateDangerous|saveTower|zykzkSave|checkSave|alarmApproval)$/
/** Requests whose status says nothing, whatever their family's does: they refuse in words. */
const inWords =
  /\/(saveBasCTowerInfo|deletePic|deleteTowerById|saveTask|saveFiles|saveYHXQ|updateTask|uploadYsDangerImages)$/

/** What the server answers to `path` when it does not take what was sent. */
export function refusal(path: string, reason = '设备尚未修好，不能接收') {
  const family = path.split('/')[1]
  if (family === 'task') return { res: 'N', flag: reason }
  if (family === 'overhaul') return { RT_F: '1', DTS: `操作失败：${reason}` }
  const known = Object.entries(statuses).find(([, families]) => families.split(/\s+/).includes(family))
  if (own.test(path)) return no(reason, '1')
  // only words of a failure tell such a refusal from an answer that says "0" or "9" for a success
  return known && !inWords.test(path) ? no(reason, known[0]) : no(`操作失败：${reason}`)
}
