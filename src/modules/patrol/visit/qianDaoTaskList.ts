import { ref } from 'vue'
import { context } from '@/core/context'
import { getPosition, type Position } from '@/core/position'
import { whenOutdated } from '@/core/renewal'
import { goto } from '@/core/screens'
import { pagedList, serverPage, whenErased, whileFull } from '@/kit/list'
import type { CheckInTarget } from '@/domain/visit/target'
import { mayOpen } from '@/domain/visit/towerLinks'

declare module '@/core/context' {
  interface Context {
    /** The text that the task lists are searched for. It stays when a list is closed. */
    placeholder_zhouqi?: string
  }
}

export type TaskTab = 'zhouqi' | 'teshu' | 'jiancha'
const kinds = { zhouqi: 1, teshu: 2, jiancha: 3 }

/** A tower of a task. `hasQX`: "1" it has a defect, "2" other problems only, "0" none. */
export type TaskTower = CheckInTarget & { hasQX: '0' | '1' | '2' }
function dangerMark({ dangers }: CheckInTarget) {
  if (!dangers) return '0'
  return dangers.some(danger => String(danger.dangerRecordType) === '2') ? '1' : '2'
}

/** Opens a tower for patrol unless somebody else is patrolling it. */
export function openTower(row: CheckInTarget, more: Partial<CheckInTarget> = {}) {
  if (!mayOpen(row)) return
  // the patrol lists bring the tower's dangers, where it has any: the page does not ask for them
  row.notQueryDanger ??= true
  goto('qianDao', { qianDaoTowerParams: Object.assign(row, more) })
}

/** The towers of the user's patrol tasks, in the order in which the server lists them for his position. */
export function qianDaoTaskListCtrl({ item }: { item: TaskTab }) {
  const text = ref(context.placeholder_zhouqi ?? '')
  let near: Position | undefined
  const list = pagedList<TaskTower>(async currentPage => {
    // all pages are asked for from one position, or rows would change places between them
    if (currentPage === 1) near = await getPosition({ approximate: true })
    return serverPage(currentPage, {
      method: 'get',
      url: '/xunshi/chooseTower',
      timeout: 60_000,
      params: {
        xunshiDalei: kinds[item],
        opuserid: context.user.id,
        longitudeBaidu: near?.lontitude,
        latitudeBaidu: near?.latitude,
        towerName: context.placeholder_zhouqi ?? '',
      },
      success: null,
      paging: whileFull(15, { names: ['currentPage', 'pageNum'] }),
      took(_, rows) {
        for (const row of rows) row.hasQX = dangerMark(row)
      },
    })
  })
  // the user or a colleague may have patrolled or reported there
  whenOutdated(() => list.renew())
  function changeTowerName() {
    context.placeholder_zhouqi = text.value
    return list.refresh()
  }
  whenErased(
    () => text.value,
    () => context.placeholder_zhouqi,
    changeTowerName,
  )
  return { text, list, changeTowerName }
}
