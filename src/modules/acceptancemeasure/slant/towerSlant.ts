import { loading } from '@/core/feedback'
import type { FormParams } from '@/domain/measure/kinds'
import { storedVerdicts } from '@/domain/measure/storedVerdicts'
import { alwaysEmptying, lineField, towerField } from '@/domain/measure/places'
import {
  judgeSlant,
  offsetRate,
  broughtByTower,
  type Slant,
  slantChecks,
  slantFields,
  slantOfTower,
  sumOffset,
} from '@/domain/measure/slant'
import { type Field, membersOf, textOf } from '@/kit/form/fields'
import { orNothing } from '@/kit/load/orNothing'
import { slantSave } from '../assumed'
import { closing } from '../frame/formTable'
import { measureForm } from '../frame/measureForm'
import { measureList } from '../frame/measureList'
import { getTowerData, server } from '../frame/source'

type StoredSlant = Slant & { result?: string }
const storedVerdict = storedVerdicts.olvuTowerSlant

export const towerSlantListCtrl = () =>
  measureList<StoredSlant>({
    kind: '2',
    title: '杆塔倾斜',
    lines: row => [`总偏移量 ${textOf(row.totalOffset) || '—'} mm`, `倾斜率 ${textOf(row.offsetRate) || '—'}‰`],
    storedVerdict,
  })

/** A stored record keeps the height that it was judged with; a re-check is judged by that of the ledger. */
async function addTowerData(slant: Slant, isRecheck = false) {
  const { towerId } = slant
  const data = await orNothing(getTowerData(towerId))
  if (!data || slant.towerId !== towerId) return
  const ofLedger = slantOfTower(data.towerProp, data.pylonHeight)
  const pylonHeight = (isRecheck && ofLedger.pylonHeight) || slant.pylonHeight || ofLedger.pylonHeight
  // if the ledger has no structure, the user's choice stays; if it has one, the field finds the name for its code
  const structure = ofLedger.typeLacks ? { towerType: slant.towerType } : { towerTypeStr: '' }
  Object.assign(slant, ofLedger, { pylonHeight }, structure)
}

const place: Field<Slant>[] = [
  alwaysEmptying(lineField<Slant>(() => server.lines(), broughtByTower)),
  alwaysEmptying<Slant>({
    ...towerField(server),
    empties: broughtByTower,
    changed: slant => loading(() => addTowerData(slant)),
  }),
  {
    key: 'towerType',
    labelKey: 'towerTypeStr',
    label: '杆塔类型',
    dict: server.dict('TOWER_PROP'),
    readonly: slant => !slant.typeLacks,
    required: slant => !!slant.typeLacks,
  },
]
const fields = slantFields(server, ['横线路偏移方向', '顺线路偏移方向'])
const measured = ['lrDirection', 'forntOffset', 'sizeDirection', 'lateralOffset', 'isPour'] as const

export const addTowerSlantCtrl = (params: FormParams<StoredSlant>) =>
  measureForm<Slant, StoredSlant>(
    {
      kind: '2',
      titles: ['新增杆塔倾斜测量', '杆塔倾斜测量记录', '杆塔倾斜复检'],
      place,
      parts: () => [{ title: '测量数据', fields }, closing],
      completeStored: slant => addTowerData(slant, params.type === '4'),
      completeForTask: slant => addTowerData(slant),
      /** Asks again for a height that did not come. */
      async prepare(slant) {
        const awaitsHeight = !!slant.towerId && !slant.pylonHeight && !slant.heightLacks
        if (awaitsHeight) await loading(() => addTowerData(slant))
      },
      measured: () => measured,
      judge: judgeSlant,
      storedVerdict,
      checks: slantChecks,
      url: slantSave,
      params: (slant, verdict) => ({
        ...membersOf(slant, ['lineId', 'towerId', 'towerType', 'pylonHeight', 'examiner', ...measured]),
        totalOffset: sumOffset(slant),
        offsetRate: offsetRate(slant),
        result: verdict?.code,
        inspectionDateStr: slant.inspectionDate,
      }),
    },
    params,
  )
