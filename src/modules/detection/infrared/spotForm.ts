import { account, context } from '@/core/context'
import { dayText, getNowDate } from '@/core/dates'
import { alert } from '@/core/feedback'
import { saveSetting, setting } from '@/core/locals'
import { withReason } from '@/core/refusals'
import { returnTo } from '@/core/screens'
import { partnerCircuit, partnersKnown } from '@/domain/detection/circuitFields'
import { detectionKinds, type TowerPrefill } from '@/domain/detection/kinds'
import { resultTone } from '@/domain/detection/results'
import { placeFields } from '@/domain/pick/lineTower'
import { stationItems } from '@/domain/pick/staff'
import { saysDay, withoutDay } from '@/kit/dates/format'
import { change, dictItems, enterInto, membersOf, textOf } from '@/kit/form'
import { companyPlaces } from '../frame/companyPlaces'
import { detectionForm } from '../frame/detectionForm'
import { type Part, wantsNoProblem } from '../frame/formTable'
import { firstRows } from '../frame/lostSave'
import { placeOf } from '../frame/nearby'
import { storedRecord } from '../frame/storedRecord'
import { freeText } from '../frame/wire'
import { spotDictionaries } from './assumed'
import { infrared, lengths, type Spot, type SpotKind, twiceEncoded, xRay } from './kinds'
import { changeRows } from '@/kit/list'

const partner = partnerCircuit<Spot>('towerId', {
  lineId: 'lineTtId',
  lineName: 'lineTtName',
  towerId: 'towerTtId',
  towerNo: 'towerTtNo',
})
const [line, tower] = placeFields<Spot>({
  source: companyPlaces(),
  line: { key: 'lineId', labelKey: 'lineName', label: '线路名称', title: '线路名称', required: true },
  tower: {
    key: 'towerId',
    labelKey: 'towerNo',
    label: '检测杆塔',
    title: '检测杆塔',
    required: true,
    empties: partner.members,
    changed: partner.getTTSH,
  },
})

const partsOf = ({ findings, conclusions }: SpotKind): Part<Spot>[] => [
  { title: '杆塔', fields: [line, tower, ...partner.fields] },
  {
    title: '检测',
    fields: [
      { key: 'sizeSide', label: '大小号侧', dict: spotDictionaries.sizeSide, required: true },
      { key: 'phase', label: '相别', dict: spotDictionaries.phase, required: true },
      ...findings,
      {
        key: 'conclusion',
        label: '检测结果',
        dict: conclusions,
        required: true,
        // without its words the record is saved all the same
        async changed(record) {
          const items = await dictItems(conclusions).catch(() => undefined)
          record.conclusionName = items?.find(({ value }) => textOf(value) === textOf(record.conclusion))?.label
        },
      },
      freeText({ key: 'remarks', label: '备注', type: 'area' }, lengths.remarks),
      {
        key: 'detectDateStr',
        label: '检测日期',
        readonly: true,
        placeholder: '以保存当天为准',
        when: record => !record.id || !!record.detectDateStr,
      },
    ],
  },
  {
    title: '人员',
    participants: true,
    fields: [
      freeText({ key: 'implementationUnit', label: '实施单位', required: true }, lengths.implementationUnit),
      { key: 'companyName', label: '所属单位', readonly: true, when: record => !!record.companyName },
      { key: 'officeId', labelKey: 'officeName', label: '班组', dict: stationItems, empties: ['canyurenIds'] },
    ],
  },
]

declare module '@/core/locals' {
  interface Settings {
    /**
     * Who carried out the account's last detection (实施单位): it is the same at every clamp of the day, and long to type.
     */
    [key: `detectionUnit_${string}`]: string
  }
}
const unitKey = () => `detectionUnit_${account()}` as const

interface Opening {
  /** The stored record that is changed; without it a new one is made. */
  item?: Spot
  /** The record is only shown. The lists, the problem library and the tasks open it with this. */
  type?: '2'
}
function spotForm(kind: SpotKind, { item, type }: Opening, prefill?: TowerPrefill) {
  const { id: me, companyId, companyName, deptId: officeId, deptName: officeName } = context.user
  const readonly = !!item && type === '2'
  /** The list has just read the record: only a later `load` asks for it, as a colleague may have changed it. */
  let justRead = item

  /** Those who took part beside the user, whom the save adds himself. */
  function withOthers(stored: Spot): Spot {
    const others = stored[kind.people]?.split(',').filter(id => id !== me)
    return { ...stored, canyurenIds: others?.join(',') }
  }
  async function load(): Promise<Spot | undefined> {
    if (item) {
      const stored = readonly
        ? item
        : (justRead ?? (await storedRecord<Spot>(`/detect/formFor${kind.family}`, item.id)))
      justRead = undefined
      // a record that is only shown must not name the team of whoever looks at it
      const own = readonly ? {} : { companyId, officeId }
      return stored && { ...own, ...withOthers(stored) }
    }
    const own = { companyId, companyName, officeId, officeName, implementationUnit: setting(unitKey()) }
    const record = { ...prefill, ...own, begunOn: getNowDate() }
    // if the request fails, the user has been told, and the tower stays in the form
    if (record.towerId) await Promise.allSettled([partner.getTTSH(record)])
    return record
  }

  /** The server dates a new record by its arrival. */
  function dated({ remarks = '', detectDateStr }: Spot): string {
    const { time } = form.draft.moment()
    const text = saysDay(remarks, time)
    const isOfDay = !!item || dayText(detectDateStr) === dayText(time)
    return isOfDay || text.length > lengths.remarks ? remarks : text
  }
  const editing = item ? '修改' : '添加'
  const form = detectionForm<Spot>({
    title: detectionKinds[kind.code].name + (readonly ? '详情' : editing),
    draft: `${kind.form}_${item?.id ?? prefill?.towerId ?? ''}`,
    readonly,
    load,
    parts: partsOf(kind),
    nearby: { take: (near, record) => change(tower, record, placeOf(near)) },
    station: record => record.officeId,
    // in a form that can be filled, the conclusion stands in its field
    verdict: ({ conclusionName: text }) => (readonly && text ? { text, tone: resultTone(text) } : undefined),
    checks: kind.checks,
    tellBy: 'alert',
    confirm(record) {
      const { implementationUnit } = record
      if (!item) {
        saveSetting(unitKey(), implementationUnit)
        // it was only proposed, and may be another when this record gets through
        enterInto(record, { implementationUnit })
      }
      return partnersKnown(record, partner)
    },
    save: {
      request: record => ({
        method: 'post',
        url: `/detect/save${kind.family}`,
        params: {
          id: record.id,
          detectDateStr: record.detectDateStr,
          ...membersOf(record, ['companyId', 'officeId', 'lineId', 'towerId', 'sizeSide', 'phase', 'conclusion']),
          ...membersOf(record, ['implementationUnit'], twiceEncoded),
          lineTtId: record.lineTtId || null,
          towerTtId: record.towerTtId || null,
          ...kind.sends({ ...record, remarks: dated(record) }),
          [kind.people]: [me, record.canyurenIds].filter(Boolean).join(','),
        },
      }),
      success: '1',
      done: '保存成功！',
      refused: answer => alert('提示', withReason('保失败请联系管理员', answer)),
      async listed({ towerId, begunOn }) {
        const conditions = { sortType: '1', towerId, [kind.people]: me, startDateStr: begunOn }
        const list = await firstRows<Spot>(`/detect/find${kind.family}sPage`, conditions)
        const asEntered = (row: Spot) => ({ ...row, remarks: withoutDay(row.remarks) })
        return changeRows(list, rows => rows.map(row => withOthers(asEntered(row))))
      },
      maker: kind.people,
      subject: ['towerId', 'sizeSide', 'phase', 'detectPart', 'subConductor'],
      ids: ['id', 'detectDateStr'],
    },
    failed: {
      xmCode: kind.code,
      when: (record, { params }) => !wantsNoProblem(params) && kind.failed(record),
      passes: kind.passes,
    },
    leave: () => returnTo(kind.list),
  })
  return form
}

export const addInfraredCtrl = (params: Opening & { hwItem?: TowerPrefill }) =>
  spotForm(infrared, params, params.hwItem)
export const addXRryCtrl = (params: Opening & { xgItem?: TowerPrefill }) => spotForm(xRay, params, params.xgItem)
