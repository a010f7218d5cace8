import { goto } from '@/core/screens'
import { listScreen } from '@/kit/list/listScreen'
import { type Issued, issuedLook, issuedPage, signStatus } from './requests'

/** The user's requisitions that the store has issued. */
export const signLyListCtrl = () =>
  listScreen<Issued>({
    title: '签收物资',
    tabs: {
      items: [
        { code: signStatus.signed, label: '已签收' },
        { code: signStatus.waiting, label: '待签收' },
      ],
    },
    pages: ({ tab }) => issuedPage(tab),
    renewsOnReturn: true,
    row: item => ({ ...issuedLook(item), stays: item.signStatus !== signStatus.waiting }),
    open: item => item.signStatus === signStatus.waiting && goto('signLyDetail', { item }),
  })
