import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { saveSetting, setting } from '@/core/locals'
import { ask, back, whetherShown } from '@/core/screens'
import { companyConfig, configItems, haveBaseData, unitParts } from '@/domain/baseData/baseData'
import { offlineVisit } from '@/domain/offlineVisit/offlineVisit'
import { configuredReach } from '@/domain/offlineVisit/reach'
import { confirmTowerCheck } from '@/domain/towerCheck/towerCheck'
import { configuredStay, isCorridorPlan, isTowerBodyPlan } from '@/domain/visit/minimumStay'
import { unitsNamed } from '@/domain/visit/unitList'
import { takePhoto } from '@/plugins/camera'
import { reactive } from 'vue'
import type { PlanTowerItem } from './rgDayTaskTowers_offline'

declare module '@/core/locals' {
  interface Settings {
    /** "1": photos can still be added to a finished visit. */
    jxpzFlag_setting: string
  }
}

async function takesLaterPhotos() {
  if (!setting('jxpzFlag_setting')) saveSetting('jxpzFlag_setting', await companyConfig('xunshi_jixupaizhao'))
  return String(setting('jxpzFlag_setting')) === '1'
}

/** The parts of a tower that the company wants photographed, in its order. Of several lists the last counts. */
async function partUnits(required: boolean, inFront: () => boolean) {
  await haveBaseData()
  const ownList = (await configItems('olvu_xunshi_zy')).findLast(item => item.company_id === context.user.companyId)
  const parts = (await unitParts()).map(part => ({ label: part.PART_NAME ?? '', value: part.ID }))
  const units = unitsNamed(parts, ownList ? ownList.value : await companyConfig('olvu_xunshi_zy'))
  if (units.length) return units.map(unit => ({ ...unit, required: required ? '1' : '0', beforeQiandao: '0' }))
  // when the user has left the page meanwhile, `back` would close another screen
  if (!inFront()) return
  void alert('温馨提示', '检测到您未下载系统数据,不能进行签到,请在有网情况下进行下载！')
  back()
}

/** "1" the tower's body, "2" the corridor. */
function patrolledPart(planType: string) {
  if (isTowerBodyPlan(planType)) return '1'
  return isCorridorPlan(planType) ? '2' : ''
}
/** The row of the visit. Several of its columns hold something else than they are named for: see `visits`. */
function recordColumns(tower: PlanTowerItem) {
  const { planType = '', towerNo, opstatus } = tower
  // "4" and "6" are the special patrols
  const isNormal = ['1', '5'].includes(planType)
  const isPositionChecked = opstatus === '3'
  return {
    opno: towerNo,
    tower_no: towerNo,
    line_id: tower.lineId,
    line_name: tower.lineName,
    day_task_id: tower.dayTaskId,
    sspflag: '0',
    major: '1',
    op_type: isNormal ? '1' : '2',
    from_opid: isNormal ? '' : tower.type,
    daota: patrolledPart(planType),
    in_sheng: isPositionChecked ? '1' : '',
    in_jd_baidu: isPositionChecked ? tower.longitude_gps : '',
    in_wd_baidu: isPositionChecked ? tower.latitude_gps : '',
  }
}

/** The visit of a tower of a downloaded day plan. */
export function rgQianDao_offlineCtrl({ item }: { item: PlanTowerItem }) {
  const tower = reactive({ ...item })
  const { planType, towerName = '', lineName = '', towerNo = '' } = tower

  const inFront = whetherShown()
  const visit = offlineVisit({
    towerId: tower.tower_id,
    title: towerName,
    name: lineName + towerNo,
    position: () => tower,
    point: '杆塔',
    withoutCoordinates: '请先进行杆塔校验！',
    opid: tower.opid,
    arrivalReach: () => configuredReach('patrol_app_diatance'),
    checkInReach: () => configuredReach(isCorridorPlan(planType) ? 'sign_langdao_distance_zx' : 'patrol_app_diatance'),
    // when the user is too far away, he is told the distance with its decimals
    tellsDecimals: true,
    // whether he has arrived is tested as soon as the page opens
    testsAtOnce: true,
    withPhoto: async () => Number((await companyConfig('patrol_app_in')) ?? '') !== 0,
    columns: () => recordColumns(tower),
    photos: {
      units: () => partUnits(isTowerBodyPlan(planType), inFront),
      camera: takePhoto,
      watermarkText: unit => `${towerName}(${unit.label})<br/>`,
      // in milliseconds: some phones do not tell when the camera was closed
      cameraFreeAfter: 800,
      columns: unit => ({ itemid: tower.id, filedesc: unit.label }),
      // no photos before the check-in, and none is marked with a problem
      takesEarly: false,
      marks: false,
    },
    checkOut: {
      secondsToStay: () => configuredStay(planType),
      refusal: units =>
        units.some(unit => unit.required === '1' && !unit.photoList.length)
          ? { title: '温馨提示', text: '您还有部件未进行拍照！' }
          : undefined,
      laterPhotos: takesLaterPhotos,
    },
  })

  async function jiaoyanTower() {
    if (!(await confirmTowerCheck())) return
    const checked = await ask('rgJiaoyanTower_offline', { item: tower })
    Object.assign(tower, checked)
  }
  return { visit, jiaoyanTower }
}
