import { ref } from 'vue'
import { context } from '@/core/context'
import { alert, busy } from '@/core/feedback'
import { store } from '@/core/refusals'
import { goto } from '@/core/screens'
import type { Tower } from '@/domain/towers/records'
import { contains, listScreen, serverPage } from '@/kit/list'
import { mode } from '../applications/changes'
import { deleteMyTower } from '../assumed'

/** The towers the user has chosen as his own. The server answers all of them at once: the search looks among them. */
export function myTowerCtrl() {
  const deleting = ref(false)
  const ownerId = context.user.id
  async function deleteTower(id: string) {
    return busy('删除中...', () => store(deleteMyTower(id), refusal => alert('删除杆塔', refusal)))
  }

  return listScreen<Tower>({
    title: '我的杆塔',
    corner: () => ({ label: deleting.value ? '完成' : '删除', run: () => (deleting.value = !deleting.value) }),
    search: { placeholder: '请输入关键字...', finds: (tower, text) => contains(tower.towerName, text) },
    pages: () => serverPage(1, { method: 'get', url: '/bas/getMyTower', params: { ownerId }, success: '0' }),
    row: tower => ({ title: tower.towerName }),
    open({ id, lineId, lineName }) {
      if (!deleting.value) goto('towerTaiZhangForm', { item_detail: { id, show: mode.view, lineId, lineName } })
    },
    actions: ({ id, towerName }) => [
      deleting.value && {
        label: '删除',
        look: 'danger',
        confirm: ['删除杆塔', `确定将${towerName}从我的杆塔中删除吗？`],
        run: () => deleteTower(id),
        // only the list can tell whether the tower is gone
        after: 'reload',
      },
    ],
    buttons: () => [{ label: '添加杆塔', look: 'main', run: () => goto('chooseLine') }],
  })
}
