/*
 * Shows the defects of one tower and lets the user choose one to check again. The tower and the
 * group come from the screen before and are handed on to the ledger, the report and the request
 * for the rows.
 */
import { notice } from '@/core/feedback'
import { whenOutdated } from '@/core/renewal'
import { goto, gotoDetail } from '@/core/screens'
import { showRemarks, type YsDefect } from '@/domain/acceptance/defect'
import { nameOfTower } from '@/domain/towers/records'
import { listScreen, type ListScreen } from '@/kit/list'
import type { Group } from '../defects/requests'
import { getqxlistbylineid, ledgerOf, type TaskTower } from './requests'

const tzqxxq = (defect: YsDefect) => gotoDetail('lineYsDetail', defect)

/** The defects that were found at one tower of a task; the chosen one can be checked again. */
export function woderenwuxqForLineCtrl({ item: tower, group }: { item: TaskTower; group: Group }) {
  function recheck() {
    // Ticks are single here, so the first entry is the whole choice, and it is undefined when
    // nothing is ticked.
    const [item] = screen.ticks!.chosen
    return item ? goto('lineYsFujian', { item, type: '001' }) : void notice('请先选择数据！', 1100)
  }
  const screen: ListScreen<YsDefect> = listScreen({
    title: `${nameOfTower(tower)} 缺陷`,
    // In spite of the function's name the rows are found by the tower's id and the type of the
    // group, not by the line.
    pages: () => getqxlistbylineid(tower, group),
    row: defect => ({ title: showRemarks(defect), right: defect.task?.name }),
    actions: defect => [{ label: '详情', look: 'aside', run: () => tzqxxq(defect) }],
    renewsOnReturn: false,
    ticks: { key: defect => defect.id, single: true, actions: () => [] },
    // A function, so that 复检 turns from pale to full as soon as a defect is ticked. Even pale it
    // can be tapped, and then `recheck` gives the notice.
    buttons: () => [
      { label: '台账', look: 'minor', run: () => goto('ytyz', ledgerOf(tower)) },
      { label: '上报缺陷', look: 'minor', run: () => goto('lineYsDangerRe', { myRTowerItem: tower, group }) },
      { label: '复检', look: 'main', pale: !screen.ticks!.chosen.length, run: recheck },
    ],
  })
  // An outdated list is loaded again, but a ticked defect marks it as in use.
  whenOutdated(() => screen.pull(), screen.hasTicks)
  return screen
}
