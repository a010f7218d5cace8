import type { BaseData } from '@/domain/baseData/baseData'
import { type Answers, type Handler, no, yes } from '../answers'
import { part } from '../world'

const item = (code: string, value: string, companyId = 'qavwgzb') => ({
  id: `${companyId}-${code}`,
  code,
  value,
  companyId,
})

/** What the companies have configured, and the lists that a phone keeps. */
export const baseData = part((): Required<BaseData> => ({
  cList: [
    item('patrol_app_in', '1'),
    item('olvu_xunshi_bf', '2'),
    item('olvu_xunshi_zy', '1,-1'),
    item('olvu_xunshi_zy', '1,3,4,-1', 'c-jn'),
  ],
  olvuXsTypes: ['塔材变形或锈蚀', '绝缘子破损', '通道内有异物'].map((name, index) => ({
    id: `pc-${index + 1}`,
    name,
    sort: index + 1,
    bxid: `b-${index + 1}`,
  })),
}))
const findAllList: Handler = ({ ownerId }, world) =>
  world.person(ownerId) ? yes(baseData(world), '1') : no('用户不存在', '0')

export const answers: Answers = { 'GET /offline/findAllList': findAllList }
export const cloudAnswers: Answers = { 'GET /base/app/offLine/findAllList': findAllList }
