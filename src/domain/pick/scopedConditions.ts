import { context } from '@/core/context'
import { loading, pick, showToastTop } from '@/core/feedback'
import type { Params } from '@/core/http'
import { getQuanXian } from '@/core/roles'
import type { Line } from '@/domain/towers/records'
import type { Condition } from '@/kit/filter/listFilter'
import { type Dictionary, tell, type Telling } from '@/kit/form'
import { unrefusedBare } from '@/kit/load'
import { pickAmong } from '@/kit/pick/pickRows'
import { pickMember, pickTeam } from './staff'

type Query = Record<string, string>
interface Scope {
  /** What the list calls the ids of the person and of the line. */
  person: string
  line: string
  /** The user's own work team. */
  team: { id?: string; name?: string }
  /** The voltage levels. */
  grades: Dictionary
  /** How the user is told that he may not choose a team. */
  tellBy: Telling
  /** Another team leaves the person as he is, until one of its people is chosen. */
  keepsPerson?: boolean
}
const onlyOwn = '您只能查询自己的巡视记录'

/** Team, person, line and tower numbers as conditions of a list of records, as far as the user's role lets him see. */
export function scopedConditions({ person, line, team: ownTeam, grades, tellBy, keepsPerson }: Scope) {
  /** 1: the user sees his own records, 2: those of his team, 3: those of all. */
  const level = getQuanXian()
  const myTeam: Query = { deptId: ownTeam.id ?? '', deptName: ownTeam.name ?? '' }
  const me: Query = { [person]: context.user.id, empName: context.user.empName }
  const fixed: Query = { ...(level < 3 && myTeam), ...(level === 1 && me) }

  async function changeRenyuan({ deptId }: Query) {
    if (level === 1) return void showToastTop(onlyOwn)
    const member = await pickMember(deptId)
    return member && { [person]: member.id, empName: member.empName }
  }
  async function changeBanzu(query: Query) {
    if (level < 3) return void tell(level === 1 ? onlyOwn : '您只能查询本班组的巡视记录', tellBy)
    const team = await pickTeam()
    if (!team) return
    // the team is chosen even where its people cannot be loaded
    Object.assign(query, { deptId: team.id, deptName: team.name })
    if (!team.id || !keepsPerson) Object.assign(query, { [person]: '', empName: '全部' })
    return team.id ? changeRenyuan(query) : undefined
  }
  /** Asks for a voltage level, and then for one of its lines. "全部" as the level stands for all lines. */
  async function changeDianyadengji({ lineText }: Query) {
    const levels = await loading(grades)
    const grade = levels && (await pick('电压等级', [{ value: '', label: '全部' }, ...levels], item => item.label))
    if (!grade) return
    if (!grade.value) return { [line]: '', lineName: '全部' }
    const params = { status: 1, voltageGrade: grade.value, lineName: lineText.trim() || undefined }
    const { lineList } = await loading(() =>
      unrefusedBare<{ lineList?: Line[] }>({ method: 'get', url: '/bas/getAllLine', params }),
    )
    const chosen = lineList && (await pickAmong('线路选择', lineList, ({ lineName }) => lineName))
    return chosen && { [line]: chosen.id, lineName: chosen.lineName }
  }
  /** A condition that a reset sets back to what the user's role fixes. */
  const scoped = (key: string, labelKey: string) => ({
    key,
    labelKey,
    cleared: fixed[key],
    clearedLabel: fixed[labelKey],
  })

  const conditions: Condition[] = [
    { ...scoped('deptId', 'deptName'), label: '班组', choose: changeBanzu },
    { ...scoped(person, 'empName'), label: '人员', choose: changeRenyuan },
    { key: 'lineText', label: '线路关键字', placeholder: '缩小线路的选择范围', helps: true },
    { key: line, param: 'lineId', labelKey: 'lineName', label: '线路', choose: changeDianyadengji },
    { key: 'towerNo', label: '起始杆塔号' },
    { key: 'towerNoEnd', label: '结束杆塔号' },
  ]
  return {
    conditions,
    /** The values that the user's role fixes; a reset keeps them. */
    fixed,
    /** The values that ask for his own records. */
    own: { ...myTeam, ...me },
  }
}

/** The first and the last tower number. A single number is sent as the first, whichever box it was typed into. */
export function towerRange({ towerNo, towerNoEnd }: Params) {
  const [first, last] = [towerNo, towerNoEnd].map(text => String(text).trim()).filter(Boolean)
  return { towerNo: first, towerNoEnd: last }
}
