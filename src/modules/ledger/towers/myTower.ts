import { ref } from 'vue'
import { context } from '@/core/context'
import { alert, confirm } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import type { Tower } from '@/domain/towers/records'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { whenTyped } from '@/kit/list/whenTyped'
import { deleteMyTower } from '../assumed'

/** The towers the user has chosen as his own. The server answers all of them at once: the search looks among them. */
export function myTowerCtrl() {
  const text = ref('')
  const deleting = ref(false)
  const found = ({ towerName }: Tower) => towerName.includes(text.value.trim())
  const list = pagedList<Tower>(async () => {
    const params = { ownerId: context.user.id }
    const answer = await http<Tower[]>({ method: 'get', url: '/bas/getMyTower', params })
    if (ok(answer, '0')) return { rows: asList(answer.t).filter(found), more: false }
  })
  whenTyped(() => text.value, list.refresh)
  const mayChange = renewOnReturn(list)
  return {
    text,
    deleting,
    list,
    gotoDetail: ({ id, lineId, lineName }: Tower) =>
      goto('towerTaiZhangForm', { item_detail: { id, show: '1', lineId, lineName } }),
    add() {
      mayChange()
      goto('chooseLine')
    },
    async deleteTower({ id, towerName }: Tower) {
      if (!(await confirm('删除杆塔', `确定将${towerName}从我的杆塔中删除吗？`))) return
      const refusal = await deleteMyTower(id)
      if (refusal) return alert('删除杆塔', refusal)
      // whether it is gone, only the list can tell
      await list.refresh()
    },
  }
}
