import { context } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { goto, gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import {
  type Area,
  type AreaType,
  getAllTowerAreaConfigs,
  getAreasByArea,
  getRecordsByAreaId,
  type ListedRecord,
} from './requests'

export const bascTowerAreaConfigCtrl = () =>
  listScreen<AreaType>({
    title: '特殊区域管控',
    pages: getAllTowerAreaConfigs,
    empty: '没有记录',
    open: type => gotoDetail('bascTowerAreaList', type.area),
  })

/** The areas of one type. */
export const bascTowerAreaListCtrl = ({ item: area }: { item: string }) =>
  listScreen<Area>({
    title: '特殊区域',
    search: { placeholder: '请输入杆塔名称关键字...' },
    pages: ({ pageNo, text }) =>
      getAreasByArea(pageNo, { area, companyId: context.user.companyId, ...(text && { towerName: uriText(text) }) }),
    row: row => ({ title: row.towerName, right: row.areaName, tone: 'bad' }),
    actions: ({ id }) => [
      { label: '管控记录', run: () => gotoDetail('bascTowerAreaRecordList', id) },
      { label: '新增记录', look: 'main', run: () => gotoDetail('basCTowerAreaRecordReport', id) },
    ],
    corner: () => ({ label: '添加', run: () => goto('basCTowerAreaForm2') }),
  })

/** The inspections of one area. */
export const bascTowerAreaRecordListCtrl = ({ item: areaId }: { item: string }) =>
  listScreen<ListedRecord>({
    title: '管控记录',
    pages: ({ pageNo }) => getRecordsByAreaId(pageNo, areaId),
    row: row => ({
      title: row.towerName,
      right: row.userName,
      lines: [row.deptName, !!row.recordDate && spokenTime(row.recordDate)],
    }),
    open: row => gotoDetail('basCTowerAreaRecordDerails', row.id),
  })
