/*
 * Keeps the flight record sheets of each world and answers what a client needs to fill one in: a
 * fresh code, the jobs, the lines of a job and the towers in a range. Jobs are not stored here but
 * read from the tickets of workType 3, so codes and lines follow those. Saving either replaces a
 * sheet by its id or adds a new one in front. The daily plans are likewise worked out from the
 * jobs on each request.
 */
import type { JobLine, SheetRow } from '@/modules/uavorders/sheets/requests'
import { type Answers, no, page, yes } from '../answers'
import { earlierSign } from '../maintenance/signatures'
import { addMenus } from '../menus'
import { keepUpload } from '../session/uploads'
import { part, type World } from '../world'
import { dayFromNow } from './orders'
import { tickets } from './tickets'

addMenus('无人机作业', 920, ['飞行记录单', 'recordSheetList'], ['无人机日计划', 'uavDailyList'])

const jobs = (world: World) => tickets(world).filter(ticket => ticket.workType === '3')
const leaders = { workWriterName: '徐明', workLicensorsName: '孙浩' }
/**
 * Starts at 1 because the sheet made below already uses that number. Each request for a code
 * counts up first, so the next one ends in 002, and a number stays used even if no sheet is saved
 * with it.
 */
const numbers = part(() => ({ last: 1 }))
const codeOf = (number: number) => `JL${dayFromNow(0).slice(0, 4)}${String(number).padStart(3, '0')}`

/**
 * Making this part asks for the tickets, so the job it names must exist by then: the first ticket
 * of workType 3.
 */
export const recordSheets = part((world): SheetRow[] => [
  {
    id: 'sheet-1',
    recordCode: codeOf(1),
    planJobId: jobs(world)[0].id,
    jobCode: jobs(world)[0].jobCode,
    workWriter: 'u-xuming',
    workLicensors: 'u-sunhao',
    ...leaders,
    lineId: 'l-tq',
    lineName: '已选择2个杆塔',
    checkTowers: ['l-tq-001', 'l-tq-002'],
    checkLineTowers: ['l-tq_l-tq-001', 'l-tq_l-tq-002'],
    inspectDateStr: dayFromNow(-1),
    weatherInfo: '多云',
    manipulationHand: '陈飞',
    taskHand: 'u-chenfei',
    flights: '2',
    systemState: '良好',
    uavRecordIssue: { picPath: earlierSign, picName: 'first.svg' },
  },
])

/** A job covers thirty towers of its own line, and ten of the next. */
function linesOf(world: World, jobCode: string): JobLine[] {
  const job = jobs(world).find(one => one.jobCode === jobCode)
  if (!job) return []
  const place = world.lines.findIndex(line => line.id === job.lineId)
  return [30, 10].map((endOrderNum, next) => {
    // The remainder wraps round the three lines: a job on the last, at place 2, gets its ten
    // further towers from the line at place 0.
    const { id: lineId, name: lineName } = world.lines[(place + next) % 3]
    const people = { workLeader: 'u-xuming', workLeaderName: '徐明', permitUser: 'u-sunhao', permitUserName: '孙浩' }
    return { lineId, lineName, jobId: job.id, ...people, startOrderNum: 1, endOrderNum }
  })
}

export const answers: Answers = {
  'POST /uav/recordSheetList': ({ taskHand, pageNo, pageSize }, world) =>
    page(
      recordSheets(world).filter(sheet => sheet.taskHand === taskHand),
      pageNo,
      pageSize,
    ),
  'POST /uav/uavDailyList'({ taskHand, pageNo, pageSize }, world) {
    // The index serves as the day, so the first job is planned for today and the next for
    // tomorrow.
    const plans = jobs(world).map(({ lineName, workContent, workLeaderName }, day) => ({
      planName: `${lineName}巡检`,
      planDate: dayFromNow(day),
      workContent,
      workLeaderName,
    }))
    // People whose role is not wrjfs, and unknown ids, get an empty page and no error.
    return page(world.person(taskHand)?.roleEname === 'wrjfs' ? plans : [], pageNo, pageSize)
  },
  'POST /uav/deleteRecordSheet'({ id }, world) {
    const at = recordSheets(world).findIndex(sheet => sheet.id === id)
    if (at < 0) return no('没有该记录单')
    recordSheets(world).splice(at, 1)
    return yes()
  },
  'POST /uav/getRecordCode': (_params, world) => yes(codeOf(++numbers(world).last)),
  'GET /uav/recordJobTicketList': ({ jobCode = '' }, world) =>
    yes(
      jobs(world)
        .filter(job => job.jobCode!.includes(jobCode.toUpperCase()))
        .map(({ jobCode, workContent }) => ({ jobCode, workContent })),
    ),
  'POST /uav/recordJobLineList': ({ jobCode, lineName = '', pageNo, pageSize }, world) =>
    page(
      linesOf(world, jobCode).filter(line => line.lineName!.includes(lineName)),
      pageNo,
      pageSize,
    ),
  'POST /uav/recordLineTowerList'({ lineId, towerNo = '', startOrderNum, endOrderNum, pageNo, pageSize }, world) {
    // Both ends of the range count: 1 to 30 gives thirty towers. The number is matched as part of
    // the three-digit text, so "01" finds 001 and 010 to 019 among them.
    const found = world.towers
      .filter(tower => tower.lineId === lineId && tower.towerNo.includes(towerNo))
      .filter(({ orders }) => orders >= Number(startOrderNum) && orders <= Number(endOrderNum))
    return page(
      found.map(tower => ({ towerId: tower.id, lineId, towerNo: tower.towerNo })),
      pageNo,
      pageSize,
    )
  },
  'POST /uav/image/upload': ({ dirFile }, world, call) => keepUpload(world, call, dirFile),
  'POST /uav/saveRecordSheet'(sent, world) {
    const all = recordSheets(world)
    const at = all.findIndex(sheet => sheet.id === sent.id)
    // Without an id this is a new sheet and at is -1; with one, the sheet must still exist.
    if (sent.id && at < 0) return no('没有该记录单')
    const job = jobs(world).find(({ id }) => id === sent.planJobId)
    // The signature arrives as flat keys with a dot in their names, not as a nested object.
    const { 'uavRecordIssue.picPath': picPath, 'uavRecordIssue.picName': picName } = sent
    // An edit replaces the whole row, so members that are not sent are dropped. The signature is
    // the exception: without a new picPath the old one is carried over. For a new sheet all[-1] is
    // undefined, which leaves it empty. A known job overrides the job code and leaders that were
    // sent.
    const sheet: SheetRow = {
      ...sent,
      id: sent.id || world.newId(),
      ...(job && { jobCode: job.jobCode, ...leaders }),
      uavRecordIssue: picPath === undefined ? all[at]?.uavRecordIssue : { picPath, picName },
    }
    if (sent.id) all[at] = sheet
    else all.unshift(sheet)
    return yes()
  },
}
