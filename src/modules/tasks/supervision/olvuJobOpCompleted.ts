import { context } from '@/core/context'
import { loading, pick, showToastTop } from '@/core/feedback'
import { getQuanXian } from '@/core/helpers'
import { httpBare, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { pickMember, pickTeam } from '@/domain/pick/staff'
import type { Line } from '@/domain/towers/records'
import type { PatrolRecord } from '@/domain/visit/requests'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { dictItems } from '@/kit/form/dictionaries'
import { listScreen } from '@/kit/list/listScreen'
import { serverPage, whileFull } from '@/kit/list/serverPage'
import { pickAmong } from '@/kit/pick/pickRows'
import type { Patroller } from './assumed'
import { keptDays } from './keptDays'
import { majorItems } from './warnings'

declare module '@/core/context' {
  interface Context {
    queryParams_xunshiop?: Record<string, string>
  }
}
export type CompletedRecord = PatrolRecord & Patroller
type Query = Record<string, string>

const states = [
  { value: '1', label: '巡视中' },
  { value: '2', label: '已完成' },
]
const onlyOwn = () => void showToastTop('您只能查询自己的巡视记录')

async function changeRenyuan({ deptId }: Query) {
  if (getQuanXian() === 1) return onlyOwn()
  const person = await pickMember(deptId)
  return person && { opuserid: person.id, empName: person.empName }
}
async function changeBanzu(query: Query) {
  if (getQuanXian() === 1) return onlyOwn()
  if (getQuanXian() === 2) return void showToastTop('您只能查询本班组的巡视记录')
  const team = await pickTeam()
  if (!team) return
  // the team holds also when its people cannot be had
  Object.assign(query, { deptId: team.id, deptName: team.name, opuserid: '', empName: '全部' })
  return team.id ? changeRenyuan(query) : undefined
}
/** The voltage level only narrows the lines that are offered. */
async function chooseLine({ lineText }: Query) {
  const grades = await loading(() => dictItems('VOLTAGE_GRADE'))
  const grade = await pick('电压等级', [{ value: '', label: '全部' }, ...asList(grades)], item => item.label)
  if (!grade) return
  if (!grade.value) return { lineIdSelected: '', lineName: '全部' }
  const params = { status: 1, voltageGrade: grade.value, lineName: lineText.trim() || undefined }
  const { lineList } = await loading(() =>
    httpBare<{ lineList?: Line[] }>({ method: 'get', url: '/bas/getAllLine', params }),
  )
  const line = lineList && (await pickAmong('线路选择', lineList, one => one.lineName))
  return line && { lineIdSelected: line.id, lineName: line.lineName }
}
/** One number alone is asked for as the first, whichever box it stands in. */
function towerRange({ towerNo, towerNoEnd }: Params) {
  const [first, last] = [towerNo, towerNoEnd].map(text => String(text).trim()).filter(Boolean)
  return { towerNo: first, towerNoEnd: last }
}

function gotoDetail(record: CompletedRecord) {
  const qianDaoTowerParams = {
    ...record,
    opId: record.opid,
    id: record.opobjid,
    towerName: record.opobjname ?? '',
    richang_type: '1',
    fromOthers: String(record.major) === '2' ? '1' : undefined,
    ismyflag: record.opuserid === context.user.id ? '1' : '0',
  }
  goto('qianDao', { qianDaoTowerParams, type: '2' })
}

/** The patrol records of some days, as far as the user's role lets him see. */
export function olvuJobOpCompletedCtrl() {
  const { id, empName, office } = context.user
  const level = getQuanXian()
  /** What the user cannot change, not by a reset either. */
  const fixed: Query = {
    ...(level < 3 && { deptId: office?.id ?? '', deptName: office?.name ?? '' }),
    ...(level === 1 && { opuserid: id, empName }),
  }
  const conditions: Condition[] = [
    {
      key: 'deptId',
      labelKey: 'deptName',
      label: '班组',
      choose: changeBanzu,
      cleared: fixed.deptId,
      clearedLabel: fixed.deptName,
    },
    {
      key: 'opuserid',
      labelKey: 'empName',
      label: '人员',
      choose: changeRenyuan,
      cleared: fixed.opuserid,
      clearedLabel: fixed.empName,
    },
    { key: 'lineText', label: '线路关键字', placeholder: '缩小线路的选择范围', helps: true },
    { key: 'lineIdSelected', labelKey: 'lineName', label: '线路', choose: chooseLine },
    { key: 'towerNo', label: '起始杆塔号' },
    { key: 'towerNoEnd', label: '结束杆塔号' },
    { key: 'major', label: '巡视类型', items: majorItems },
    { key: 'opstatus', label: '状态', items: states },
  ]
  const filter = listFilter(conditions, { kept: 'queryParams_xunshiop', resetSearches: true })
  filter.set(fixed)
  const period = keptDays('opjilu')

  return listScreen<CompletedRecord>({
    title: '巡视记录',
    period,
    filter,
    pages({ pageNo, conditions: chosen }) {
      const { major, deptId, opuserid, opstatus, lineIdSelected: lineId } = chosen
      const days = { startDateStr: period.from, endDateStr: period.to }
      const params = { ...days, major, deptId, opuserid, opstatus, lineId, ...towerRange(chosen) }
      return serverPage(pageNo, {
        method: 'get',
        url: '/xunshi/getOlvuJobOpList',
        params,
        success: null,
        paging: whileFull(10),
      })
    },
    key: record => record.opid,
    row: ({ opobjname, opstatus, major, opusername, intime }) => ({
      title: opobjname,
      right: states.find(state => state.value === String(opstatus))?.label,
      tone: String(opstatus) === '1' ? 'warn' : 'good',
      lines: [[opusername, majorItems[String(major) === '2' ? 1 : 0].label].filter(Boolean).join(' · '), intime],
    }),
    open: gotoDetail,
    renewsOnReturn: true,
  })
}
