import { goto } from '@/core/screens'
import type { Line } from '@/domain/towers/records'
import { listScreen } from '@/kit/list'
import { editPage, searched } from '../towers/towerEdit'

/** The lines whose towers can be corrected without an application. */
export const lineIndexToTowerModifyCtrl = () =>
  listScreen<Line>({
    title: '选择线路',
    search: { placeholder: '请输入线路名称' },
    pages: ({ pageNo, text }) => editPage('findLinesPage', { lineName: searched(text) }, pageNo, 15),
    row: line => ({ title: line.lineName, right: line.voltageGradeStr }),
    open: line => goto('towerModify', { item: line.id }),
  })
