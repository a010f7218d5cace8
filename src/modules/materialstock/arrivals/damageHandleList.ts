import { context } from '@/core/context'
import { goHome, goto } from '@/core/screens'
import { storePage } from '@/domain/material/answers'
import { listScreen } from '@/kit/list'
import { type Damage, damageSteps, post } from './requests'

const history = '02'

/** The appraisals of damaged items that wait for the user, and those in which he has taken a step. */
export const damageHandleListCtrl = () =>
  listScreen<Damage>({
    title: '物资损毁鉴定',
    tabs: {
      items: [
        { code: '01', label: '待处理' },
        { code: history, label: '历史记录' },
      ],
    },
    pages: ({ pageNo, tab: sFlag }) =>
      storePage(pageNo, post('/Material/getDamageHandleList', { userId: context.user.id, sFlag })),
    row: ({ materialInfo, pFlag = '', shResult }) => ({
      title: materialInfo?.materialName ?? '物资损毁鉴定',
      right: damageSteps[pFlag] ?? '已完成',
      lines: [materialInfo?.mdName, shResult && `损毁原因：${shResult}`],
    }),
    open: ({ id }, tab) => goto('damageHandleForm', { item: { id }, readonly: tab === history }),
    buttons: () => [{ label: '新增鉴定', look: 'main', icon: 'plus', run: () => goto('damageHandleForm') }],
    back: goHome,
  })
