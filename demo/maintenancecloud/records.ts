/*
 * Serves the daily overhaul records of a group task, with the pictures, recordings, wires and
 * defects tied to them, and a weather answer. A day climbs from status 1 to 2 to 3 through
 * saveRecordTask, which merges the post into the stored day and then carries its effects over to
 * the wires and the defect register. The tabs and the detail read those same stored days, so a
 * change shows at once. Towers, wires and open defects can be looked up to fill in a day.
 */
import type { DayRecord, LineTower, PictureGroup, Recorder, Wire } from '@/modules/maintenancecloud/records/record'
import type { WeatherAnswer } from '@/modules/maintenancecloud/records/weather'
import { type Answers, type Handler, openRequests, page } from '../answers'
import { addMenus } from '../menus'
import { keep, recordOf, records, statuses } from '../register/store'
import { part, type World } from '../world'
import { cloudId, done, groupTaskChoices, overhaul, refused } from './papers'

addMenus('检修票卡', 1010, ['每日检修记录', 'jxRecordTask'])

const towersOf = (world: World, lineId?: string): LineTower[] =>
  world.towers
    .filter(tower => tower.lineId === lineId)
    .map(({ id, towerNo, orders }) => ({ towerId: id, towerNo, orderNum: orders }))
const crew = (world: World, groupTaskId: string) =>
  ['u-zhouqiang', 'u-malin'].map(id => ({ groupTaskId, userId: cloudId(id), userName: world.person(id)!.empName }))

/**
 * The days belong to the choice at index 2, sheet-3 of ticket-4. The oneTicketId below is written
 * out, so it has to follow if that index changes.
 */
export const dayRecords = part(world => {
  const { groupTaskId, lineId, lineName, jxDeptName, proInfoId, teamLeader } = groupTaskChoices(world)[2]
  const task = { groupTaskId, lineId, kvdLineId: lineId, lineName, jxDeptName, proInfoId, oneTicketId: 'ticket-4' }
  const company = {
    companyName: '泉城供电公司',
    teamUserCompanyName: '泉城供电公司',
    teamUserId: teamLeader,
    jxType: '1',
  }
  const begun = { weather: '多云', temperature: '-3℃~6℃', wind: '北风3级', locateAddress: '岱东省泉城市历山区' }
  // more is spread last and can override the shared fields. Only a day with weather gets a
  // recordName, so day-3 and day-4 start without one.
  const day = (id: string, lineSection: string, more: Partial<DayRecord>): DayRecord => ({
    id,
    lineSection,
    ...task,
    ...company,
    ...(more.weather && { recordName: `泉城供电公司${lineName}${lineSection}停电检修` }),
    ...more,
  })
  const walked = { startTowerId: 'l-qd-001', startTowerNo: 1, endTowerId: 'l-qd-004', endTowerNo: 4, towerNums: 3 }
  return [
    day('day-3', '009-016号', { recordStatus: '1', someDateFlag: '1' }),
    day('day-4', '017-024号', { recordStatus: '1', someDateFlag: '0' }),
    day('day-2', '005-008号', { recordStatus: '2', someDateFlag: '1', ...begun }),
    day('day-1', '001-004号', {
      ...begun,
      recordStatus: '3',
      finishWork: '更换防振锤8只',
      towerList: towersOf(world, lineId).slice(0, 4),
      sectionList: [walked],
    }),
  ]
})
export const recorders = part(() => [] as Recorder[])
const pictures = part(() => [{ recordId: 'day-1', picType: '3', picTypeName: '作业过程', filePath: '/img/photo.jpg' }])
const wires = part((): Wire[] =>
  [
    ['001', '2'],
    ['009', '1'],
    ['016', '1'],
  ].map(([no, jdxStatus]) => ({ id: `wire-${no}`, towerId: `l-qd-${no}`, jdxName: `${no}号塔接地线`, jdxStatus })),
)

/**
 * Tab 3 gathers statuses 3 and 4; a tab not listed here finds no records.
 */
const tabs: Record<string, string[]> = { 1: ['1'], 2: ['2'], 3: ['3', '4'] }
const onTab = (world: World, tab: string, userId: string) =>
  world.person(userId) ? dayRecords(world).filter(record => tabs[tab]?.includes(record.recordStatus!)) : []
/** A list's row has none of the record's own lists. */
const asRow = (record: DayRecord) => Object.fromEntries(Object.entries(record).filter(([key]) => !key.endsWith('List')))
const dayOf = (world: World, id?: string) => dayRecords(world).find(record => record.id === id)
/**
 * Statuses 1 and 2 are open. A missing status becomes NaN, which is not below 3, so such a record
 * counts as closed.
 */
const isOpen = (record?: DayRecord): record is DayRecord => !!record && Number(record.recordStatus) < 3

/** What a finished day has done to the project's wires, and to the line's defects. */
function settle(world: World, { jdxRecordList = [], defectRecordList = [] }: DayRecord) {
  // The new status counts from the one in the day's own list, not from the stored wire: a '1'
  // makes the wire '2', and settling the same day again gives '2' once more. Each towerId needs a
  // stored wire, as Object.assign throws on undefined.
  for (const { towerId, jdxStatus } of jdxRecordList) {
    Object.assign(
      wires(world).find(wire => wire.towerId === towerId)!,
      { jdxStatus: String(Number(jdxStatus) + 1) },
    )
  }
  // An id with no defect behind it becomes an empty array and drops out of flatMap.
  for (const defect of defectRecordList.flatMap(({ id }) => recordOf(world, 'defect', id) ?? [])) {
    keep(world, 'defect', { ...defect, status: statuses.eliminated })
  }
}
const saveRecordTask: Handler = (_params, world, { json, headers }) => {
  const sent = json as DayRecord
  const record = dayOf(world, sent.id)
  if (!headers.kvduserid || !sent.recordName) return refused('信息不完整')
  // A save must bring exactly the next status: a day at 1 accepts 2, and a day at 2 accepts 3.
  // Repeating the same post is therefore refused.
  if (!isOpen(record) || Number(sent.recordStatus) !== Number(record.recordStatus) + 1) return refused('记录状态已变化')
  // Merging comes first, so settle also sees lists that an earlier save left on the record.
  Object.assign(record, sent)
  settle(world, record)
  return done()
}
const recordTaskDetail: Handler = ({ id, groupTaskId }, world, { origin }) => {
  const record = dayOf(world, id)
  if (record?.groupTaskId !== groupTaskId) return refused('记录不存在')
  // Pictures are grouped by picType in the order the types first appear, and a group takes its
  // name from its first picture.
  const groups = new Map<string, Required<PictureGroup>>()
  for (const { picType, picTypeName, filePath } of pictures(world).filter(picture => picture.recordId === id)) {
    if (!groups.has(picType)) groups.set(picType, { picType, picTypeName, recordPicFileList: [] })
    groups.get(picType)!.recordPicFileList.push({ filePath })
  }
  const { sectionList = [], towerList = [], defectRecordList = [], jdxRecordList = [] } = record
  const lists = { sectionList, towerList, defectRecordList, jdxRecordList }
  return done({ ...lists, recordPicTypeList: [...groups.values()], currentUrl: `${origin}/static` })
}

openRequests('GET /weather/free/day')
export const cloudAnswers: Answers = {
  // stands in for the outside service
  'GET /weather/free/day': ({ appid, appsecret, city }): WeatherAnswer =>
    appid && appsecret && ['历山', '泉城'].includes(city)
      ? { wea: '晴', tem_day: '8', tem_night: '-2', win: '西北风', win_speed: '2级' }
      : { errcode: 100 },

  ...overhaul({
    recordTaskStatus: ({ kvdUserId }, world) =>
      done(Object.fromEntries(Object.keys(tabs).map(tab => [`num${tab}`, onTab(world, tab, kvdUserId).length]))),
    recordTaskList: ({ appRecordStatus, kvdUserId, pageNum, pageSize }, world) =>
      done(page(onTab(world, appRecordStatus, kvdUserId).map(asRow), pageNum, pageSize).t.list),
    recordTaskDetail,
    saveRecordTask,
    updateRecordTask({ id, groupTaskId, recordStatus }, world) {
      const record = dayOf(world, id)
      if (!isOpen(record) || record.groupTaskId !== groupTaskId) return refused('记录状态已变化')
      // Only the status changes here; settle is not called, so wires and defects stay as they are.
      record.recordStatus = recordStatus
      return done()
    },
    uploadJxRecordPic({ recordId, picType, picTypeName }, world, { files }) {
      const file = files.find(one => one.field === 'picFile')
      // A failed upload answers with a bare text instead of the object that refused() builds.
      if (!file || !picType || !dayOf(world, recordId)) return '上传失败'
      // The new id keeps files of the same name apart. This path is both the key of the stored
      // file and the filePath that recordTaskDetail lists.
      const filePath = `/overhaul/${world.newId()}/${file.name}`
      world.uploads.set(filePath, file)
      pictures(world).push({ recordId, picType, picTypeName, filePath })
      return done()
    },
    saveRecording(_params, world, { json, headers }) {
      const rows: Recorder[] = json.recordingList ?? []
      // One row with an unknown recordId refuses the whole batch, so nothing is stored in part.
      if (!headers.kvduserid || !rows.length || rows.some(row => !dayOf(world, row.recordId)))
        return refused('信息不完整')
      recorders(world).push(...rows)
      return done()
    },

    recordTeamUser: ({ groupTaskId }, world) => (groupTaskId ? done(crew(world, groupTaskId)) : refused('缺少任务单')),
    jdxRecordList: ({ proInfoId }, world) => done(proInfoId === 'project-1' ? wires(world) : []),
    defectTowerList({ lineId }, world) {
      // Only accepted defects are offered; settle marks a handled one as eliminated, which takes
      // it off this list.
      const open = records(world, 'defect').filter(
        record => record.lineId === lineId && record.status === statuses.accepted,
      )
      return done(
        open.map(({ id, towerId, towerNo, defectContent, defectLevels, foundUser, createDate }) => {
          const found = { foundUser, foundUserName: world.person(foundUser)?.empName, foundDate: createDate }
          return { id, towerId, towerNo, defectContent, defectLevels, ...found, foundDateStr: createDate }
        }),
      )
    },
    recordCheckTower({ lineId, startTowerNo, endTowerNo, pageNum, pageSize }, world, { user }) {
      // Both ends are included, and a missing end leaves that side open. With 5 and 8, the towers
      // whose orderNum is 5 to 8 remain.
      const inRange = ({ orderNum }: LineTower) =>
        Number(orderNum) >= Number(startTowerNo || 0) && Number(orderNum) <= Number(endTowerNo || Infinity)
      const rows = page(towersOf(world, lineId).filter(inRange), pageNum, pageSize).t.list
      return { ...done(rows), userId: cloudId(user?.id) }
    },
    zxJcTowerList: ({ lineId }, world) => done(towersOf(world, lineId)),
    // Gathers the sections of the days that share the task. At first only day-1 has one, from
    // tower 1 to 4; a day without a sectionList adds nothing.
    recordSectionList: ({ groupTaskId }, world) =>
      done(
        dayRecords(world)
          .filter(record => record.groupTaskId === groupTaskId)
          .flatMap(({ id: recordId, sectionList = [] }) =>
            sectionList.map(({ startTowerId, startTowerNo, endTowerId, endTowerNo }) => {
              return { recordId, sectionStatus: '1', startTowerId, startTowerNo, endTowerId, endTowerNo }
            }),
          ),
      ),
  }),
}
