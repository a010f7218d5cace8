import { alert } from '@/core/feedback'
import { goto } from '@/core/screens'
import { materialPage } from '@/domain/material/answers'
import { commaList } from '@/domain/material/labels'
import { listScreen } from '@/kit/list'
import { getBfrkJl, type ScrapToStore } from './assumed'

const itemsOf = (scrap: ScrapToStore) => scrap.materialBfInfoList ?? []
const joined = (scrap: ScrapToStore, key: 'materialName' | 'mdName') =>
  itemsOf(scrap)
    .flatMap(item => item[key] || [])
    .join('、')
function takeIn(chosen: ScrapToStore[]) {
  const sqdId = commaList(chosen.map(scrap => scrap.id))
  goto('wuziruku', { sqdId, sqdType: '02', rkType: '06', wzbfrkList: chosen.flatMap(itemsOf) })
}

/** The approved scrap applications whose items wait for the scrap store. */
export const bfrkCtrl = () =>
  listScreen<ScrapToStore>({
    title: '报废入库列表',
    pages: ({ pageNo }) => materialPage(pageNo, getBfrkJl),
    row: scrap => ({
      title: joined(scrap, 'materialName') || scrap.mCode,
      right: scrap.applicantName,
      lines: [joined(scrap, 'mdName'), scrap.remark && `备注：${scrap.remark}`, scrap.mCode],
    }),
    actions: scrap => [{ label: '入库', run: () => takeIn([scrap]) }],
    ticks: {
      key: scrap => scrap.id,
      actions: chosen => [{ label: '批量入库', look: 'main', run: () => takeIn(chosen) }],
      none: () => alert('温馨提示', '请先选择要入库的物资!'),
    },
  })
