import { shallowRef, watch } from 'vue'
import { alert, busy, notice, showToastTop } from '@/core/feedback'
import { ok } from '@/core/http'
import { whenOutdated } from '@/core/renewal'
import { back, goto } from '@/core/screens'
import { chooseCheckType } from '@/domain/measure/measurementKinds'
import { nameOfTower } from '@/domain/towers/records'
import { type Action, listScreen, orShownAnew } from '@/kit/list'
import { endTower, getMyRenWuTowerData, ledgerOf, type Task, type TaskTower } from './requests'

/** The towers of a task: the user chooses the one he stands at, or those that the group has finished. */
export function woderenwuForTowerCtrl({ item: task }: { item: Task }) {
  const isEnding = String(task.ysStatus) === '1'
  const isEnded = (tower: TaskTower) => tower.ysStatus === task.id
  /** The tower that was tapped last. */
  const current = shallowRef<TaskTower>()
  /** The towers that the user has taken out of the ending: they stay out when the list is loaded again. */
  const leftOut = new Set<string>()
  const group = { majorType: task.panelType, graveRemarks: task.lName, dateSilp: task.ysStage }

  /** A button that is about the chosen tower. */
  const jumpWant = (label: string, look: Action['look'], go: (tower: TaskTower) => unknown): Action => ({
    label,
    look,
    pale: !current.value,
    run: () => (current.value ? go(current.value) : void notice('请先选择杆塔！', 1100)),
  })
  async function toEnd(towers: TaskTower[]) {
    const answer = await busy('请稍等......', () => endTower(task, towers))
    showToastTop(answer.flag ?? '')
    if (ok(answer, '1')) back()
    else void alert('提示', answer.flag || '操作失败，请重试！')
  }

  /** A tap on "全选" comes without a tower. */
  function tapped(tower?: TaskTower) {
    current.value = tower ?? current.value
    for (const one of tower ? [tower] : screen.list.rows) {
      if (screen.ticks!.has(one)) leftOut.delete(one.towerId)
      else leftOut.add(one.towerId)
    }
  }
  const screen = listScreen<TaskTower>({
    // a search may hide the chosen tower's row. Above towers that are to be ended its name would read as one of them
    title: () => (isEnding ? '结束验收' : nameOfTower(current.value ?? {}) || '请选择杆塔'),
    search: { placeholder: '请输入杆塔号' },
    pages: ({ text }) => getMyRenWuTowerData(task, text),
    row: tower => ({
      title: nameOfTower(tower),
      ...(isEnded(tower) && { right: '已完成', tone: 'good' }),
      // of several ticked ones the buttons are about this one
      ...(isEnding && tower.towerId === current.value?.towerId && { right: '当前', tone: 'main' }),
    }),
    actions: tower => [
      { label: '查看缺陷', look: 'aside', run: () => goto('woderenwuxqForLine', { item: tower, group }) },
    ],
    renewsOnReturn: false,
    ticks: {
      key: tower => tower.towerId,
      order: 'tap',
      // the user declares several towers finished, but works at one: that one stays chosen when a search hides it
      single: !isEnding,
      lasting: !isEnding,
      tapped,
      none: () => alert('提示', '请选择杆塔'),
      actions: chosen => [
        isEnding && {
          label: `结束 ${chosen.length} 基`,
          look: 'main',
          confirm: ['提示', '确认完成吗？'],
          run: () => orShownAnew(() => toEnd(chosen)),
          after: 'reload',
        },
      ],
    },
    buttons: () => [
      jumpWant('台账', 'minor', tower => goto('ytyz', ledgerOf(tower))),
      jumpWant('测量', 'minor', tower => chooseCheckType(tower, task.ysStage)),
      jumpWant('上报缺陷', isEnding ? 'minor' : 'main', myRTowerItem =>
        goto('lineYsDangerRe', { myRTowerItem, group }),
      ),
    ],
  })

  function tickUnfinished(towers: TaskTower[]) {
    const chosen = current.value
    screen.ticks!.clear()
    for (const tower of towers) {
      const isWanted = !isEnded(tower) && !leftOut.has(tower.towerId)
      if (isWanted && !screen.ticks!.has(tower)) screen.ticks!.tap(tower)
    }
    // the taps of this loop have set `current` too, and were not the user's
    current.value = chosen
  }
  if (isEnding) watch(() => screen.list.rows, tickUnfinished)
  function begin() {
    current.value = undefined
    screen.ticks!.clear()
    screen.text = ''
    return screen.pull()
  }
  // the rows always count as in use: after a while in another app the user goes on with his choice
  whenOutdated(begin, () => true)
  return screen
}
