import { RequestFailed } from '@/core/http'
import { removeIfSent } from '@/domain/danger/attachments'
import {
  type OrderWithFault,
  patrolPhotos,
  patrolTowers,
  removePatrol,
  removePatrolPhoto,
  savePatrol,
} from '@/domain/local/faults'
import { storedTowersOfLine } from '@/domain/local/towers'
import { dropDraft } from '@/kit/saving'
import { type FaultOrder, type FaultStore, photoName, searchDraft } from './records'
import { detailOf } from './serverStore'
import { fromNumbered, numbered, sectionText, type SectionTower } from './sections'

/** A downloaded order with the members that the server gives it: the screens know these. */
export const asOrder = ({ fault, ...row }: OrderWithFault): FaultOrder => ({
  id: row.id,
  patrolNo: row.patrol_no,
  senderName: row.sender_name,
  taskPersonName: row.task_person_name,
  carNum: row.car_num,
  faultFound: row.fault_found,
  spotWeather: row.spot_weather,
  profile: row.profile,
  startTimeStr: row.start_time,
  faultRegister: fault && {
    lineId: fault.line_id,
    lineName: fault.line_name,
    towerNoSt: fault.tower_no_st,
    towerNoEd: fault.tower_no_ed,
    faultTimeStr: fault.fault_time,
    faultWeather: fault.fault_weather,
    reclosingPole: fault.reclosing_pole,
    waveRecording: fault.wave_recording,
    distributed: fault.distributed,
    faultBasInfo: fault.fault_bas_info,
    category: fault.category,
    dispatch: fault.dispatch,
    briefing: fault.briefing,
  },
})

/** The action that deletes what was found without signal. */
export const deleting = (order: OrderWithFault) =>
  ({
    label: '删除',
    look: 'danger',
    confirm: ['数据删除', '确定删除数据吗？', { emphasis: `巡视单${order.patrol_no ?? ''}及排查记录将从手机中删除` }],
    // true: the list is loaded again
    async run() {
      await removePatrol(order)
      await dropDraft(searchDraft(order.id, true))
      return true
    },
    after: 'reload',
  }) as const

export const storedSections = async (orderId: string): Promise<SectionTower[]> =>
  fromNumbered(
    (await patrolTowers(orderId)).map(row => ({
      id: row.tower_id,
      towerNo: row.tower_no ?? '',
      section: row.section!,
    })),
  )

export const phoneStore = (order: FaultOrder): FaultStore => ({
  async load() {
    const towers = await storedSections(order.id)
    const photos = await patrolPhotos(order.id)
    return {
      order,
      place: { towers, towerNoStr: sectionText(towers) },
      photos: photos.map(row => ({ id: row.id, name: row.file_name, file: row.file_path! })),
    }
  },

  async towers(_pageNo, search) {
    const rows = await storedTowersOfLine(order.faultRegister?.lineId, search)
    return { rows: rows.map(row => ({ id: row.id, towerNo: row.tower_no ?? '' })), more: false }
  },
  noTowers: '没有找到杆塔。线路的杆塔需先在离线数据中下载',

  photos: {
    async remove(id) {
      const { file_path: file, sent } = (await patrolPhotos(order.id)).find(photo => photo.id === id)!
      const isGone = await removeIfSent({ id, file, sent }, detailOf(order.id), '/faultPatrol/deletePic')
      // the user has been told
      if (!isGone) throw new RequestFailed('photo', 200)
      await removePatrolPhoto(order.id, id, photoName)
    },
  },

  async save({ startTimeStr, faultFound, spotWeather, profile, towers }, photos, saveType) {
    await savePatrol(order.id, {
      findings: { fault_found: faultFound, spot_weather: spotWeather, profile, start_time: startTimeStr },
      towers: numbered(towers).map(({ id, towerNo, section }) => ({ tower_id: id, tower_no: towerNo, section })),
      newPhotos: photos.fresh().map(photo => photo.file),
      photoName,
      submitted: saveType === '2',
    })
    return true
  },
})
