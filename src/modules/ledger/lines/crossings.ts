import { context } from '@/core/context'
import { busy, confirm, notice, pick, showToastTop } from '@/core/feedback'
import { type DictItem, getDict } from '@/core/helpers'
import { http, ok, type Params } from '@/core/http'
import { goto } from '@/core/screens'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { pickLine, pickLineTower } from '@/domain/pick/lineTower'
import { pickMember, pickTeam } from '@/domain/pick/staff'

declare module '@/core/context' {
  interface Context {
    /** The voltage grades last fetched, for the voltage filters of other lists. */
    dianyaList_opjilu?: DictItem[]
  }
}
/** A place where a line crosses something, a clearance measured there, or one of the crossings that matter most. */
interface Row {
  id: string
  lineId?: string
  lineName?: string
  towerId?: string
  towerNo?: string
  createDate?: string
  kywName?: string
  kywTypeName?: string
  kywLevelName?: string
  kywMethodName?: string
  jckyStatusName?: string

  surveydate?: string
  surveyuserName?: string
  deviceName?: string
  ifhgName?: string
  /** Metres: the clearance, the conductor above the ground, and the height of what is crossed. */
  jkjj?: string
  ddjl?: string
  bkywgd?: string
  /** Added by the client: "1" where the user may delete the measurement. */
  deleteFlag?: '1'

  acrossName?: string
  acrossTypeName?: string
  conclusionName?: string
  kyXTowerNo?: string
  kyDTowerNo?: string
  /** Who owns what is crossed. */
  bkyUnit?: string
  bkyUserName?: string
  bkyPhone?: string
}
/** What a list is about: a line, perhaps one of its towers; for the measurements, their place. */
export type CrossingScope = Partial<Pick<Row, 'id' | 'lineId' | 'lineName' | 'towerId' | 'towerNo'>>
type Chosen = Record<string, string>

// what was chosen within another grade or line does not hold any more
const noTower = { towerId: '', towerNo: '' }
const noLine = { lineId: '', lineName: '', ...noTower }
/** Where the crossings lie. On the ledger of one line only the tower is left to choose. */
function placeConditions(line?: string): Condition[] {
  async function chooseTower({ lineId = '' }: Chosen) {
    if (!line && !lineId) return void notice('请先选线路！')
    return pickLineTower(line || lineId)
  }
  async function chooseLine({ voltageGrade }: Chosen) {
    if (!voltageGrade) return void notice('请先选电压等级！')
    const found = await pickLine(voltageGrade)
    return found && { ...found, ...noTower, ...(await chooseTower(found)) }
  }
  async function chooseGrade() {
    const grades = await getDict('VOLTAGE_GRADE')
    if (!grades) return
    context.dianyaList_opjilu = grades
    const grade = await pick('电压等级', grades, one => one.label)
    if (!grade) return
    const { value: voltageGrade, label: voltageGradeName } = grade
    return { voltageGrade, voltageGradeName, ...noLine, ...(await chooseLine({ voltageGrade })) }
  }
  const open = () => !line
  return [
    { key: 'voltageGrade', label: '电压等级', labelKey: 'voltageGradeName', choose: chooseGrade, when: open },
    { key: 'lineId', label: '线路', labelKey: 'lineName', choose: chooseLine, when: open },
    { key: 'towerId', label: '杆塔', labelKey: 'towerNo', choose: chooseTower },
  ]
}
/** Who looks after a crossing, and who has entered or measured it. */
const staffConditions = (team: string, person: string, label: string, cleared?: Partial<Condition>): Condition[] => [
  {
    ...cleared,
    key: team,
    label: '班组',
    labelKey: 'deptName',
    async choose() {
      const one = await pickTeam()
      return one && { [team]: one.id, deptName: one.name, [person]: '', empName: '' }
    },
  },
  {
    key: person,
    label,
    labelKey: 'empName',
    async choose(record: Chosen) {
      const one = await pickMember(record[team])
      return one && { [person]: one.id, empName: one.empName }
    },
  },
]
const choice = (key: string, label: string, ...items: [value: string, label: string][]): Condition => ({
  key,
  label,
  items: items.map(([value, text]) => ({ value, label: text })),
})
const sameTower = (key: string) => choice(key, '同塔双回', ['1', '是'], ['0', '否'])
const dates: Condition[] = [
  { key: 'qstartTime', label: '开始日期', date: {} },
  { key: 'qendTime', label: '结束日期', date: {} },
]
const status: Condition = { key: 'jckyStatus', label: '跨越状态', dict: 'JCGL_KYW_STATUS' }
const text = (...parts: unknown[]) => parts.filter(Boolean).join(' · ')

interface Kind {
  title: string
  url: string
  conditions: (line?: string) => Condition[]
  /** What the request carries besides the conditions. */
  params: (asked: Params, item: CrossingScope) => Params
  draw: (row: Row) => { title?: string; right?: string; tone?: 'bad' | 'good'; lines?: (string | undefined)[] }
  open?: (row: Row) => void
}

export type CrossingKind = 'ledger' | 'records' | 'three'
const kinds: Record<CrossingKind, Kind> = {
  ledger: {
    title: '交跨台账',
    url: '/olvuDetectionJcky/list',
    conditions: line => [
      ...placeConditions(line),
      // a line is shown whole at first; a reset leaves what the user's own team looks after
      ...staffConditions('deptId', 'createUserId', '登记人', { cleared: context.user.deptId, clearedLabel: '全部' }),
      status,
      sameTower('isSameTower'),
      ...dates,
    ],
    params: (asked, { lineId }) => ({ ...asked, sortType: '1', lineId: lineId || asked.lineId }),
    draw: row => ({
      title: row.kywName,
      right: row.jckyStatusName,
      lines: [
        text(row.lineName, row.towerNo && `${row.towerNo}号塔`),
        text(row.kywTypeName, row.kywLevelName, row.kywMethodName),
        row.createDate?.slice(0, 10),
      ],
    }),
    open: row => goto('dsjJcglJiaokuaTaizhangRecode', { item: row }),
  },
  records: {
    title: '交跨检测记录',
    url: '/olvuDetectionJcky/listRecode',
    conditions: () => [
      ...staffConditions('deptId', 'opuserid', '测量人'),
      status,
      choice('ifhg', '检测结果', ['1', '合格'], ['0', '不合格']),
      ...dates,
    ],
    // the entry itself stands for its line and tower
    params: (asked, { id }) => ({
      ...asked,
      deptId: asked.deptId || context.user.deptId,
      jckyid: id,
      towerId: '',
      voltageGrade: '',
      lineId: '',
    }),
    draw: row => ({
      title: row.surveydate,
      right: row.ifhgName,
      tone: row.ifhgName === '不合格' ? 'bad' : 'good',
      lines: [
        text(
          row.jkjj && `净空距离${row.jkjj}m`,
          row.ddjl && `导线对地${row.ddjl}m`,
          row.bkywgd && `跨越物高${row.bkywgd}m`,
        ),
        text(row.surveyuserName, row.deviceName),
      ],
    }),
  },
  three: {
    title: '三跨台账',
    url: '/detect/findAcrossesPage',
    conditions: line => [
      { key: 'acrossName', label: '跨越物名称', encode: 'uri' },
      { key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE', when: () => !line },
      { key: 'acrossType', label: '跨越种类', dict: 'jc_across_type' },
      { key: 'nzType', label: '耐张类型', dict: 'jc_across_nz_type' },
      { key: 'conclusion', param: 'status', label: '状态', dict: 'jc_across_status' },
      ...staffConditions('officeId', 'detectUserId', '检测人'),
      sameTower('isTtsh'),
      { key: 'transformDateStr', label: '改造日期', date: {} },
    ],
    params: (asked, { lineId }) => ({
      ...asked,
      sortType: '1',
      lineId,
      transformDateStr: asked.transformDateStr || undefined,
    }),
    draw: row => ({
      title: row.acrossName,
      right: row.conclusionName,
      lines: [
        text(row.lineName, row.kyXTowerNo && `${row.kyXTowerNo}-${row.kyDTowerNo}号塔`),
        text(row.acrossTypeName, row.bkyUnit),
        text(row.bkyUserName, row.bkyPhone),
      ],
    }),
  },
}

/** What a line crosses, the clearances measured at one such place, and the crossings that matter most ("三跨"). */
export function crossingListCtrl(name: CrossingKind, item: CrossingScope = {}) {
  const kind = kinds[name]
  const { towerId, towerNo = '本塔' } = item
  const filter = listFilter(kind.conditions(item.lineId), {
    search: () => list.refresh(),
    start: name === 'ledger' && towerId ? { towerId, towerNo } : undefined,
  })
  const list = pagedList<Row>(
    countedPages(kind.url, () => kind.params(filter.params(), item), {
      size: 6,
      timeout: context.httpTimeout,
      success: null,
      took: answer => {
        if (answer.flag === 'deleteTrue') for (const row of answer.t.list ?? []) row.deleteFlag = '1'
      },
    }),
  )
  return {
    title: kind.title,
    list,
    filter,
    draw: kind.draw,
    open: kind.open,
    /** Deletes a measured record, where the server allows it. */
    async remove({ id }: Row) {
      if (!(await confirm('温馨提示', '确认删除该记录吗?'))) return
      const what = { method: 'post', url: '/olvuDetectionJcky/deleteRecode', params: { id } } as const
      if (!ok(await busy('删除中...', 15_000, () => http(what)), '1')) return showToastTop('删除失败!')
      showToastTop('删除成功!')
      list.remove(row => row.id === id)
    },
  }
}
