import { context } from '@/core/context'
import { type DictItem, getDict } from '@/core/helpers'
import { goto } from '@/core/screens'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { linesInService, placeFields } from '@/domain/pick/lineTower'
import { pickMember, pickTeam } from '@/domain/pick/staff'
import { listScreen } from '@/kit/list/listScreen'
import { sendAndTell } from '@/kit/list/sendAndTell'
import { counted, serverPage } from '@/kit/list/serverPage'

declare module '@/core/context' {
  interface Context {
    /** The voltage grades last fetched, for the voltage filters of other lists. */
    dianyaList_opjilu?: DictItem[]
  }
}
/** A place where a line crosses something. */
interface Crossing {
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
}
/** A clearance that was measured there. */
interface Measurement {
  id: string
  surveydate?: string
  surveyuserName?: string
  deviceName?: string
  ifhgName?: string
  /** Metres: the clearance, the conductor above the ground, and the height of what is crossed. */
  jkjj?: string
  ddjl?: string
  bkywgd?: string
  /** Added by the client: "1" where the user may delete it. */
  deleteFlag?: '1'
}
/** One of the crossings that matter most ("三跨"). */
interface MainCrossing {
  lineName?: string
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
/** What a list is about: a line, perhaps one of its towers. */
interface OnLine {
  item?: Pick<Crossing, 'lineId' | 'lineName' | 'towerId' | 'towerNo'>
  type?: 'JCKY' | 'SK'
}
type Chosen = Record<string, string>

/** Where the crossings lie. On the ledger of one line only the tower is left to choose. */
function placeConditions(line?: string): Condition[] {
  const grades = async () => (context.dianyaList_opjilu = await getDict('VOLTAGE_GRADE'))
  const when = () => !line
  return placeFields<Chosen>({
    source: linesInService,
    follows: true,
    grade: { key: 'voltageGrade', label: '电压等级', labelKey: 'voltageGradeName', offers: grades, when },
    line: { key: 'lineId', label: '线路', labelKey: 'lineName', when },
    tower: { key: 'towerId', label: '杆塔', labelKey: 'towerNo' },
    lineId: line,
  }).map(one => ({ ...one, withoutAll: true }))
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

/** These answers have no status. */
const usual = { method: 'post', success: null, paging: counted(6) } as const

export const dsjJcglJiaokuaTaizhangCtrl = ({ item: { lineId, towerId, towerNo = '本塔' } = {} }: OnLine) =>
  listScreen<Crossing>({
    title: '交跨台账',
    filter: listFilter(
      [
        ...placeConditions(lineId),
        // a line is shown whole at first; a reset leaves what the user's own team looks after
        ...staffConditions('deptId', 'createUserId', '登记人', { cleared: context.user.deptId, clearedLabel: '全部' }),
        status,
        sameTower('isSameTower'),
        ...dates,
      ],
      { start: towerId ? { towerId, towerNo } : undefined, resetSearches: true },
    ),
    pages: ({ pageNo, conditions }) =>
      serverPage(pageNo, {
        ...usual,
        url: '/olvuDetectionJcky/list',
        params: { ...conditions, sortType: '1', lineId: lineId || conditions.lineId },
      }),
    row: row => ({
      title: row.kywName,
      right: row.jckyStatusName,
      lines: [
        text(row.lineName, row.towerNo && `${row.towerNo}号塔`),
        text(row.kywTypeName, row.kywLevelName, row.kywMethodName),
        row.createDate?.slice(0, 10),
      ],
    }),
    open: item => goto('dsjJcglJiaokuaTaizhangRecode', { item }),
  })

export const dsjJcglJiaokuaTaizhangRecodeCtrl = ({ item }: { item: Pick<Crossing, 'id'> }) =>
  listScreen<Measurement>({
    title: '交跨检测记录',
    filter: listFilter(
      [
        ...staffConditions('deptId', 'opuserid', '测量人'),
        status,
        choice('ifhg', '检测结果', ['1', '合格'], ['0', '不合格']),
        ...dates,
      ],
      { resetSearches: true },
    ),
    pages: ({ pageNo, conditions }) =>
      serverPage(pageNo, {
        ...usual,
        url: '/olvuDetectionJcky/listRecode',
        // the entry itself stands for its line and tower
        params: {
          ...conditions,
          deptId: conditions.deptId || context.user.deptId,
          jckyid: item.id,
          towerId: '',
          voltageGrade: '',
          lineId: '',
        },
        took({ flag }, rows) {
          if (flag === 'deleteTrue') for (const row of rows) row.deleteFlag = '1'
        },
      }),
    row: row => ({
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
    actions: ({ id, deleteFlag }) => [
      deleteFlag === '1' && {
        label: '删除',
        look: 'danger',
        confirm: ['温馨提示', '确认删除该记录吗?'],
        run: () => deleteRecode(id),
        after: 'remove',
      },
    ],
  })
const deleteRecode = (id: string) =>
  sendAndTell({
    method: 'post',
    url: '/olvuDetectionJcky/deleteRecode',
    params: { id },
    wait: '删除中...',
    success: '1',
    done: '删除成功!',
    refused: '删除失败!',
    told: 'toast',
  })

export const dsjAccrossListCtrl = ({ item: { lineId } = {} }: OnLine) =>
  listScreen<MainCrossing>({
    title: '三跨台账',
    filter: listFilter([
      { key: 'acrossName', label: '跨越物名称', encode: 'uri' },
      { key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE', when: () => !lineId },
      { key: 'acrossType', label: '跨越种类', dict: 'jc_across_type' },
      { key: 'nzType', label: '耐张类型', dict: 'jc_across_nz_type' },
      { key: 'conclusion', param: 'status', label: '状态', dict: 'jc_across_status' },
      ...staffConditions('officeId', 'detectUserId', '检测人'),
      sameTower('isTtsh'),
      { key: 'transformDateStr', label: '改造日期', date: {}, optional: true },
    ]),
    pages: ({ pageNo, conditions }) =>
      serverPage(pageNo, {
        ...usual,
        url: '/detect/findAcrossesPage',
        params: { ...conditions, sortType: '1', lineId },
      }),
    row: row => ({
      title: row.acrossName,
      right: row.conclusionName,
      lines: [
        text(row.lineName, row.kyXTowerNo && `${row.kyXTowerNo}-${row.kyDTowerNo}号塔`),
        text(row.acrossTypeName, row.bkyUnit),
        text(row.bkyUserName, row.bkyPhone),
      ],
    }),
  })
