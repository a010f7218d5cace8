import { change } from '@/kit/form/fields'
import { logs } from '../../../../demo/maintenance/handover'
import { type Road, walkRoads } from '../../../../test/roads'
import { drawing } from '../../../../test/signature'
import { jjbPlanLogAddCtrl } from './jjbPlanLogAdd'
import { jjbPlanLogSignatureCtrl } from './jjbPlanLogSignature'

type Ctrl = ReturnType<typeof jjbPlanLogAddCtrl>
const road = {
  as: 'sunhao',
  from: 'jjbPlanLogSearchList',
  async fill({ state, draft, sections }: Ctrl) {
    if (!state.ready) await state.again()
    const { field } = sections.find(one => one.field.key === 'riskControlList')!
    if (!draft.form.riskControlList?.length) change(field, draft.form, { riskControlList: [{ content: '跨越高铁' }] })
  },
  save: ({ save }: Ctrl) => save('0'),
  record: 'POST /jjbPlanLog/saveJjbPlanLog',
} satisfies Partial<Road<Ctrl>>

const roads: Road<Ctrl>[] = [
  {
    ...road,
    name: 'a hand-over log is written',
    open: () => jjbPlanLogAddCtrl({ dutyDateStr: '2030-01-05' }),
    single: true,
  },
  {
    ...road,
    name: 'a hand-over log is corrected',
    open: () => jjbPlanLogAddCtrl({ item: { id: 'log-1' } }),
    meanwhile: world =>
      Object.assign(logs(world)[0], { materialOpList: [{ content: '领用绝缘绳' }], keepElecList: undefined }),
  },
]

const signature: Road<ReturnType<typeof jjbPlanLogSignatureCtrl>> = {
  name: 'a hand-over log is signed',
  as: 'hejing',
  from: 'dshwjlistDangerRecord',
  state: 'jjbPlanLogSignature',
  open: () => jjbPlanLogSignatureCtrl({ item: { id: 'log-1' }, tablet: false }),
  async fill({ state, image }) {
    if (!state.ready) await state.again()
    image.value = drawing
  },
  save: ({ saveSignature }) => saveSignature(),
  record: 'GET /jjbPlanLog/savePlanLogSig',
  single: true,
}

walkRoads([...roads, signature])
