import { goto } from '@/core/screens'
import { counted, listScreen, pagedList, serverPage } from '@/kit/list'
import type { StoredFile } from '@/kit/record/storedFiles'
import { factsRow } from '../shownFacts'
import { me, type Opened, type PatrolRecord, recordLabels, timeout } from './requests'

const paging = counted(12)

/** What the guards have recorded at one point. */
export const yjDundianOpListCtrl = ({ item_yjDsTaskDetail: { id } }: Opened) =>
  listScreen<PatrolRecord>({
    title: '蹲守巡视记录',
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/fenraDundian/yjDundianOpList',
        params: { ...me(), dundianId: id },
        timeout,
        success: '1',
        paging,
      }),
    row: record => factsRow(record, recordLabels),
    actions: record => [
      {
        label: '照片',
        look: 'aside',
        run: () => goto('yjDundianOpImg', { item_yjDsTaskDetail: { id, opId: record.id } }),
      },
    ],
  })

/** The photos of one record. */
export const yjDundianOpImgCtrl = ({ item_yjDsTaskDetail: { opId } }: Opened) =>
  pagedList<string | StoredFile>(pageNo =>
    serverPage(pageNo, {
      method: 'post',
      url: '/fenraDundian/yjDundianOpImg',
      params: { ...me(), opId },
      timeout,
      success: '1',
      paging,
    }),
  )
