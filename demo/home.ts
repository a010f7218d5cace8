/*
 * Answers the request for pending signatures from twelve sample applications, newest first from
 * December 25 down to 14, cut to the page asked for, and adds the menu that leads there.
 */
import { type Answers, page } from './answers'
import { addMenus } from './menus'
import { part } from './world'

addMenus('我的工作', ['待签名', 'signList'])

const pending = part(() =>
  Array.from({ length: 12 }, (_, index) => ({
    title: `台账变更申请${index + 1}`,
    createDate: `2026-12-${String(25 - index).padStart(2, '0')}`,
    message: '500kV泰泉I线导线更换，请签名确认',
    objId: `sign-${index + 1}`,
    status: '1',
    taskId: `task-${index + 1}`,
  })),
)

/** Home, messages and account. */
export const home: Answers = {
  'POST /flowSign/signList': ({ pageNo, pageSize }, world) => page(pending(world), pageNo, pageSize),
}
