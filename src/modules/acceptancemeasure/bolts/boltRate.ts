import { boltFields, type BoltRate, judgeBolts } from './bolts'
import type { FormParams } from '@/domain/measure/kinds'
import { storedVerdicts } from '@/domain/measure/storedVerdicts'
import { alwaysEmptying, lineField, towerField } from '@/domain/measure/places'
import { context } from '@/core/context'
import { closing } from '../frame/formTable'
import { measureForm } from '../frame/measureForm'
import { measureList } from '../frame/measureList'
import { server } from '../frame/source'

export type StoredBoltRate = BoltRate & { result?: string }
const storedVerdict = storedVerdicts.boltRate

export const boltRateListCtrl = () =>
  measureList<StoredBoltRate>({
    kind: '8',
    title: '螺栓紧固率',
    lines: row => [`紧固率 ${row.boltrate || '—'}%`],
    storedVerdict,
    tapOnlyShows: true,
  })

export const addBoltRateCtrl = (params: FormParams<StoredBoltRate>) =>
  measureForm<BoltRate, StoredBoltRate>(
    {
      kind: '8',
      titles: ['新增螺栓紧固率', '螺栓紧固率测量记录', '螺栓紧固率复检'],
      place: [alwaysEmptying(lineField(() => server.lines())), towerField(server)],
      parts: () => [{ title: '测量数据', fields: boltFields }, closing],
      measured: () => ['boltrate'],
      judge: judgeBolts,
      storedVerdict,
      checks: record => [[!judgeBolts(record), '请输入螺栓紧固率！']],
      url: '/boltRate/save',
      params: ({ lineId, towerId, boltrate, examiner, inspectionDate }, verdict) => ({
        lineId,
        towerId,
        boltrate,
        result: verdict?.code,
        examiner: examiner || context.user.id,
        inspectionDateStr: inspectionDate,
      }),
    },
    params,
  )
