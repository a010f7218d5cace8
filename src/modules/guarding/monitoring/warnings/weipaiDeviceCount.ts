import { context } from '@/core/context'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { asChoices, officesBelow } from '@/domain/pick/offices'
import { listFilter } from '@/kit/filter/listFilter'
import { tableOf } from '@/kit/report/figures'
import { reportScreen } from '@/kit/report/reportScreen'
import type { AssumedDeviceCounts } from '../assumed'

async function units() {
  context.unitList_chuqinlv ??= await officesBelow({ userId: context.user.id })
  return context.unitList_chuqinlv
}

/** How many cameras each unit has, and how many of them were looked through. */
export function weipaiDeviceCountCtrl() {
  const filter = listFilter([
    { key: 'officeId', label: '单位', offers: async () => asChoices(await units()), optional: true },
  ])
  return reportScreen({
    title: '微拍装置巡视率',
    filter,
    // a pull has nothing else to do, but without this function the report could not be pulled
    pull: () => {},
    views: [
      {
        async load(params) {
          const request = { method: 'get', url: '/trans/weipaiDeviceCount', params } as const
          const { list } = await httpBare<{ list?: AssumedDeviceCounts[] }>(request)
          return {
            table: tableOf(asList(list), [
              { label: '单位', text: row => row.officeName },
              { label: '装置', text: row => row.xunShiSum },
              { label: '首次', text: row => row.firstXunshi },
              { label: '二次', text: row => row.secondXunshi },
              { label: '巡视率', text: row => row.xunshiRate },
            ]),
          }
        },
      },
    ],
  })
}
