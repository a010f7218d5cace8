import { context } from '@/core/context'
import { http, ok, type Params } from '@/core/http'
import { installation } from '@/core/installation'
import { asList } from '@/core/locals'
import { asChoices, type Office } from '@/domain/pick/offices'
import { type AxisChart, axisChart, figure, type Series } from '@/kit/chart/charts'
import type { Column } from '@/kit/table/columns'
import { askFigures } from '../askFigures'

/** A count or a rate, which comes as a number or as a text. */
export type Figure = number | string | null
/** Parallel columns: the first holds the names, the others a figure for each of them. */
export type MapList = [names: string[], ...figures: Figure[][]]

/** Sends one of the reports' requests, which all begin with "/tongji/". */
export const tongji = <Body>(path: string, params?: Params, timeout?: number) =>
  askFigures<Body>(`/tongji/${path}`, params, timeout)
/** The same for a request that answers with a bare list. */
export const tongjiList = async <Row>(...asked: Parameters<typeof tongji>) => asList((await tongji(...asked)) as Row[])

/** The teams to choose from; nothing when the server refuses. */
export async function teams() {
  const answer = await http<Office[]>({ method: 'get', url: '/tongji/getOfficeList' })
  return ok(answer, 1) ? asChoices(answer.t) : undefined
}

export const teal = '#5FA0A7'
export const red = '#C12E34'

/** A chart with the arrival rate of each team. `missed` is drawn at the end of each bar: the rate not reached. */
export const arrivalBars = (
  chart: Pick<AxisChart, 'title' | 'subtitle' | 'names' | 'axes'>,
  rates: Series['data'],
  missed?: Series,
) =>
  axisChart({
    unit: '%',
    axes: { names: '班组' },
    ...chart,
    stacked: !!missed,
    series: [{ name: '到达率', data: rates, color: teal }, ...(missed ? [missed] : [])],
  })

/** A column of percentages, which come with or without "%". */
export const rateColumn = <R>(label: string, rate: (row: R) => Figure | undefined): Column<R> => ({
  label,
  text: row => (figure(rate(row)) === undefined ? undefined : `${String(rate(row)).replace('%', '')}%`),
})
export const weixunHint = '点击未完成的行查看未巡视杆塔'

/** The voltage level that is shown until the user chooses one. Only one company has such a level; others see all. */
export async function usualLevel() {
  const { companyOf220kV } = await installation()
  return companyOf220kV && companyOf220kV === context.user.companyId ? '220kV' : undefined
}
