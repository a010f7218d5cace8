import { goto } from '@/core/screens'
import { listScreen, type ListScreen } from '@/kit/list'
import { type Issued, issuedLook, issuedPage, signStatus } from './requests'

const awaitsSignature = (row: Issued) => row.signStatus === signStatus.waiting

/** The user's requisitions that the store has issued. One answer of the server fills both tabs. */
export function signLyListCtrl() {
  const screen: ListScreen<Issued> = listScreen<Issued>({
    title: '签收物资',
    tabs: {
      items: [
        { code: signStatus.signed, label: '已签收' },
        { code: signStatus.waiting, label: '待签收', due: true },
      ],
      counts: rows => ({ [signStatus.waiting]: rows.filter(awaitsSignature).length }),
    },
    pages: () => issuedPage(),
    shows: row => row.signStatus === screen.tab,
    row: item => ({ ...issuedLook(item), opensNothing: !awaitsSignature(item) }),
    open: item => awaitsSignature(item) && goto('signLyDetail', { item }),
  })
  return screen
}
