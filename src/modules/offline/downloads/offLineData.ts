import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { showToastTop } from '@/core/feedback'
import { groupsOnPhone, type LocalTower, myTowers, towers } from '@/domain/local/towers'
import { downloading } from '@/kit/download/download'
import { serverPage } from '@/kit/list'
import { downloadScreen, inTens } from './downloadScreen'
import { downloadTowers } from './requests'

interface WorkGroup {
  id: string
  name?: string
  countTower?: number | string
}

/** The towers, which are downloaded by work group. */
export const offLineDataCtrl = () =>
  downloadScreen<LocalTower, WorkGroup>({
    title: '杆塔数据更新',
    search: { placeholder: '请输入杆塔或班组名称', nameOf: group => group.name },
    local: inTens(myTowers),
    lookOfLocal: tower => ({ title: tower.tower_name, lines: [tower.line_name] }),
    clear: {
      question: '确认删除所有杆塔数据吗?',
      run: clearTowers,
      done: '删除杆塔数据成功',
      failed: '删除杆塔数据失败',
    },
    offers: () =>
      serverPage(1, { method: 'get', url: '/offline/getOffice', params: { current: context.user.id }, success: null }),
    lookOfOffer: group => ({ title: group.name, lines: [`杆塔 ${group.countTower ?? '-'} 基`] }),
    idOf: group => group.id,
    idsOnPhone: groupsOnPhone,
    hindrance: group => String(group.countTower) === '0' && '暂无可下载的杆塔数据!',
    async download(group) {
      let count = 0
      const done = await downloading(async run => {
        count = await downloadTowers(group.id, run)
      })
      if (done) showToastTop(count ? `下载完成，共${count}基杆塔` : '暂无可下载的杆塔数据!')
      return count > 0
    },
  })

/** Towers are not kept for each user: this clears those of all users of the phone. */
const clearTowers = () => qavdb.transaction([towers.remove({})])
