import { reactive } from 'vue'
import { context } from '@/core/context'
import { alert, once } from '@/core/feedback'
import { whenOutdated } from '@/core/renewal'
import { gotoDetail } from '@/core/screens'
import { pagedList } from '@/kit/list'
import { countOf, deleteRecord, recordsPage, type Register, type RegisterRow } from '../requests'

/**
 * The second tab of a hazard report: the hazards that the user has reported. The province's form lists those on the
 * cloud. The city's form lists those on the main server, but asks `register` for their number. All are corrected and
 * deleted on the main server.
 */
export function ownHazards(register: Register, beginsWithForm: boolean) {
  const isProvinces = register.server === 'cloud'
  const listed: Register = { what: 'hazard', server: isProvinces ? 'cloud' : 'main' }
  const ownOnly = { foundUser: context.user.id }
  const list = pagedList(pageNo => recordsPage(listed, pageNo, ownOnly), { start: false })
  async function getMyCount() {
    own.count = await countOf(register, 'getMyCount', ownOnly)
  }

  const own = reactive({
    view: 'report' as 'report' | 'defects',
    count: 0,
    list,
    getMyCount,
    report() {
      own.view = 'report'
      context.onclickTypeFx = '1'
    },
    defects() {
      own.view = 'defects'
      context.onclickTypeFx = '2'
      return list.restart()
    },
    open: (row: RegisterRow) => gotoDetail(isProvinces ? 'provinceHazardMyDetail' : 'hazardMyDetail', row),
    edit: (row: RegisterRow) => gotoDetail('hazardXg', row),
    nextDel: once(async (id: string): Promise<void> => {
      const outcome = await deleteRecord('hazard', id)
      if (!outcome) return
      if (!outcome.deleted) await alert('温馨提示', outcome.text)
      // the list is loaded again after a refusal too: an earlier deletion, whose answer got lost, may have arrived
      await Promise.all([list.restart(), getMyCount()])
    }),
  })
  if (!beginsWithForm && context.onclickTypeFx === '2') void own.defects()
  else own.report()
  void getMyCount()
  whenOutdated(() => own.view === 'defects' && list.renew())
  return own
}
