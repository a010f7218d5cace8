/*
 * Lists the towers of a line page by page and lets the user tick those to add to his own. The
 * ticks gather towers across pages; the main action sends them in one request and, if it succeeds,
 * leads to the user's own towers.
 */
import { context } from '@/core/context'
import { componentText } from '@/core/decodedTwice'
import { alert, toast } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { updateOffLineDate } from '@/core/version'
import type { Tower } from '@/domain/towers/records'
import { listScreen, sendAndTell, serverPage, whileFull } from '@/kit/list'

type TowerChoice = Pick<Tower, 'id' | 'towerName'>

/**
 * The ids travel as one text, for example "l-qd-002,l-qd-061".
 */
async function addTower(towers: TowerChoice[]) {
  const added = await sendAndTell({
    method: 'post',
    url: '/user/addMyTower',
    params: { towerIds: towers.map(tower => tower.id).join(','), ownerId: context.user.id },
    timeout: 5000,
    wait: '添加中...',
    success: '0',
    refused: '添加失败，请联系管理员!',
    tellBy: text => alert('添加杆塔', text),
  })
  // After a refusal the screen stays open, and neither the success message nor the change of
  // screen follows.
  if (!added) return
  toast('添加成功!')
  // Not awaited, so the way to the next screen does not wait for it.
  void updateOffLineDate()
  returnTo('myTower')
}

/** Adds towers of a line to the user's own. */
export const chooseTowerCtrl = ({ item }: { item?: { xlid?: string } }) =>
  listScreen<TowerChoice>({
    title: '添加杆塔',
    search: { placeholder: '请输入关键字...' },
    pages: ({ pageNo, text }) =>
      serverPage(pageNo, {
        method: 'get',
        url: '/bas/chooseAddTower',
        params: { xlid: item?.xlid ?? '', towerName: componentText(text) },
        timeout: 5000,
        success: '0',
        paging: whileFull(50, { names: ['currentPage', 'pageNum'] }),
      }),
    row: tower => ({ title: tower.towerName }),
    ticks: {
      key: tower => tower.id,
      withoutAll: true,
      actions: towers => [{ label: '添加', look: 'main', run: () => addTower(towers) }],
      none: () => alert('添加杆塔', '请先选择一个杆塔!'),
    },
    back: () => returnTo('chooseLine'),
  })
