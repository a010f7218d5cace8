import { context } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import type { DictItem } from '@/core/dicts'
import { loading } from '@/core/feedback'
import { http, httpBare, ok } from '@/core/http'
import { askLines } from '@/domain/pick/lineTower'
import { pickOrAll } from '@/kit/filter/menus'
import { pickAmong } from '@/kit/pick/pickRows'
import type { AssumedWarningMembers } from '../assumed'

/** What the monitoring server has seen on a picture. */
export interface Warning extends AssumedWarningMembers {
  id: string
  /** Full address of its picture. */
  picFilePath?: string
}
/** A warning in the warning centre. It has a remark once somebody has given feedback. */
export interface CentreWarning extends Warning {
  fkRemark?: string
}

interface WarningMenus {
  warnClflagList?: DictItem[]
  warnQrztList?: DictItem[]
  warnFkztList?: DictItem[]
}
/** What the filters of handling, confirmation and feedback offer. */
export async function warningMenus(): Promise<WarningMenus> {
  const params = { userId: context.user.id }
  const request = { method: 'get', url: '/trans/getWarnRecordsRtMenu', params, timeout: 15_000 } as const
  const answer = await http<WarningMenus | undefined>(request)
  return (ok(answer, '0') && answer.t) || {}
}

/** Lets the user choose a voltage level, and then one of its lines whose name contains `text`. */
export async function changeDianyadengji(text: string) {
  if (!context.dianyaList_opjilu?.length) {
    const request = { method: 'get', url: '/bas/getAllLine', params: { status: 2 } } as const
    const { dianyaList } = await loading(() => httpBare<{ dianyaList?: DictItem[] }>(request))
    if (!dianyaList) return
    context.dianyaList_opjilu = dianyaList
  }
  const level = await pickOrAll('电压等级', context.dianyaList_opjilu, item => item.label)
  if (level === undefined) return
  if (!level) return { lineId: '', lineName: '全部' }
  const params = { status: 1, voltageGrade: level.value, lineName: text.trim() ? uriText(text) : undefined }
  const lines = await loading(() => askLines({ method: 'get', url: '/bas/getAllLine', params }))
  const line = lines && (await pickAmong('线路选择', lines, item => item.label))
  return line && { lineId: line.value, lineName: line.label }
}
