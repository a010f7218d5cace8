import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const of = (as: string, id: string, name: string) => ({
  as,
  params: { item: { id, name, companyId: 'c-jn' }, type: '2' },
})

export const samples: Samples<typeof screens> = {
  planDayConfirm: of('chenfei', 'dp-8', '220kV泉东线001-006号精细化巡视'),
  fixedWingConfirm: of('chenfei', 'wing-1', '220kV泉东线001-020号通道巡视'),
  provincePlanDayConfirm: of('gaolin', 'dp-10', '220kV泉东线001-004号精细化巡视'),
  provinceFixPlanDayConfirm: of('gaolin', 'wing-3', '220kV泉东线001-008号通道巡视'),
}
