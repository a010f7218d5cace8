import { alert } from '@/core/feedback'
import { gotoDetail } from '@/core/screens'
import { getMaterialMenu, storePage } from '@/domain/material/answers'
import { spokenTime } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import { counted, listScreen, type ListScreen } from '@/kit/list'
import { currentRow } from '../currentRow'
import { requisitionLines, type ListedLine } from './assumed'
import { type Application, ckRecord } from './requests'

const units = async () => (await getMaterialMenu())?.officeList?.map(({ name }) => ({ label: name, value: name })) ?? []
const named = (label: string, value: unknown) => (value ?? '') !== '' && `${label}：${value}`

export const ckgllbCtrl = () =>
  listScreen<Application>({
    title: '出库管理',
    tabs: {
      items: [
        { code: 'dck', label: '待出库' },
        { code: 'yck', label: '已出库' },
      ],
      kept: 'ckTab',
    },
    filter: listFilter(
      [
        { key: 'rootName', label: '申请单名称' },
        { key: 'applicantName', label: '申请人' },
        { key: 'applicationUnitName', label: '申请单位', offers: units },
        { key: 'infoName', label: '物资名称' },
        { key: 'startDate', label: '开始日期', date: {} },
        { key: 'endDate', label: '结束日期', date: {} },
      ],
      { kept: 'rootParamsCk' },
    ),
    pages: ({ pageNo, tab, conditions }) =>
      storePage(pageNo, {
        // "01" asks for the issued applications, though their own `provideStatus` is "03"
        ...ckRecord('getCkglList', { ...conditions, provideStatus: tab === 'yck' ? '01' : undefined, appFlag: 1 }),
        timeout: pageNo === 1 ? 25_000 : 15_000,
        paging: counted(5),
      }),
    row: row => ({
      title: row.rootName || row.materialCode,
      right: spokenTime(row.applyTimeStr),
      lines: [
        named('单号', row.materialCode),
        named('申请人', [row.applicantName, row.applicationUnitName].filter(Boolean).join(' ')),
        named('物资', row.infoName),
      ],
    }),
    open: row => gotoDetail('cksqdmx', { item: row }),
  })

/** The ways to issue a line: each with its button, the state that it opens, and the look of the button. */
const ways = [
  ['扫码出库', 'materialCk', 'main'],
  ['货位出库', 'cargoCk', 'minor'],
  ['子物资出库', 'subCk', 'minor'],
] as const

/** The lines of one application, and how much of each the store still has to issue. */
export function cksqdmxCtrl({ item: { item: application } }: { item: { item: Application } }) {
  const needed = (line: ListedLine) => Number(line.pNum) - Number(line.ckNum ?? 0)
  const isIssued = (line: ListedLine) => application.provideStatus === '03' || needed(line) <= 0

  async function open(state: (typeof ways)[number][1], tapped: ListedLine) {
    const line = await currentRow(screen.list, tapped, 'requisitionInfoId', 'maaId', 'wId')
    // it may have been issued since the button was drawn
    if (!line || isIssued(line)) return
    const { requisitionInfoId, materialId, maaId, wId, materialName: name } = line
    if (![requisitionInfoId, materialId, maaId, wId, needed(line)].every(Boolean)) {
      return alert('提示', '该明细缺少出库所需的信息，请联系管理员！')
    }
    const ids = { requisitionid: line.requisitionid || application.id, requisitionInfoId, materialId, maaId, wId }
    gotoDetail(state, { ...ids, name, pNum: needed(line), ckswdParams: application })
  }

  const screen: ListScreen<ListedLine> = listScreen({
    title: '出库申请单明细',
    pages: ({ pageNo }) => requisitionLines(application.id, pageNo),
    row: line => ({
      title: line.materialName,
      right: isIssued(line) ? '已出库' : '待出库',
      tone: isIssued(line) ? 'good' : 'warn',
      lines: [
        named('规格型号', line.specification),
        named('库区', line.areaName),
        named('拟发数量', line.pNum),
        named('已出库数量', line.ckNum),
      ],
    }),
    actions: line =>
      ways.map(([label, state, look]) => !isIssued(line) && { label, look, run: () => open(state, line) }),
  })
  return screen
}
