import { reactive, ref } from 'vue'
import { context } from '@/core/context'
import { alert, busy, once, toast } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { returnTo } from '@/core/screens'
import { updateOffLineDate } from '@/core/version'
import type { Tower } from '@/domain/towers/records'
import { pagedList } from '@/kit/list/pagedList'
import { whenTyped } from '@/kit/list/whenTyped'

type TowerChoice = Pick<Tower, 'id' | 'towerName'>
const pageNum = 50

/** Adds towers of a line to the user's own. */
export function chooseTowerCtrl(item: { xlid?: string } = {}) {
  const text = ref('')
  const ticked = reactive(new Set<string>())
  const list = pagedList<TowerChoice>(async currentPage => {
    const params = { xlid: item.xlid ?? '', towerName: encodeURIComponent(text.value), currentPage, pageNum }
    const answer = await http<TowerChoice[]>({ method: 'get', url: '/bas/chooseAddTower', params, timeout: 5000 })
    // there is no count: a full page may have another behind it
    if (ok(answer, '0')) return { rows: asList(answer.t), more: (answer.t?.length ?? 0) >= pageNum }
  })
  whenTyped(
    () => text.value,
    () => {
      ticked.clear()
      return list.refresh()
    },
  )
  return {
    text,
    list,
    ticked,
    tick: ({ id }: TowerChoice) => ticked.delete(id) || ticked.add(id),
    addTower: once(async () => {
      if (!ticked.size) return alert('添加杆塔', '请先选择一个杆塔!')
      const params = { towerIds: [...ticked].join(','), ownerId: context.user.id }
      const what = { method: 'post', url: '/user/addMyTower', params, timeout: 5000 } as const
      const answer = await busy('添加中...', 5000, () => http(what))
      if (!ok(answer, '0')) return alert('添加杆塔', '添加失败，请联系管理员!')
      toast('添加成功!')
      void updateOffLineDate()
      returnTo('myTower')
    }),
  }
}
