import { decodedTwice } from '@/core/decodedTwice'
import type { Params } from '@/core/http'
import { goto } from '@/core/screens'
import { nameOfTower } from '@/domain/towers/records'
import { listScreen, serverPage, whileFull } from '@/kit/list'
import type { AssumedLine, AssumedTower } from './assumed'

const ledgerPage = <R>(pageNo: number, url: string, params: Params, full: number) =>
  serverPage<R>(pageNo, {
    method: 'get',
    url,
    params,
    success: null,
    paging: whileFull(full, { names: ['currentPage'] }),
  })

/** The new lines, whose towers have a ledger. */
export const ytyzDangerRecordCtrl = () =>
  listScreen<AssumedLine>({
    title: '一塔一账',
    search: { placeholder: '请输入线路名称' },
    pages: ({ pageNo, text }) => ledgerPage(pageNo, '/basCTowerwh/findxjxlList', decodedTwice({ lineName: text }), 15),
    row: line => ({ title: line.lineName }),
    open: line => goto('tzgtlb', { lineId: line.lineId ?? line.id ?? '' }),
  })

export const tzgtlbCtrl = ({ lineId }: { lineId: string }) =>
  listScreen<AssumedTower>({
    title: '杆塔列表',
    search: { placeholder: '请输入杆塔号' },
    pages: ({ pageNo, text }) =>
      ledgerPage(pageNo, '/basCTowerwh/findgtList', { lineId, ...decodedTwice({ ID: text }) }, 10),
    row: tower => ({ title: nameOfTower(tower) }),
    open: tower =>
      goto('ytyz', {
        lineId: tower.lineId ?? lineId,
        towerId: tower.towerId ?? tower.id ?? '',
        name: nameOfTower(tower),
      }),
  })
