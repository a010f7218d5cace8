import { reactive } from 'vue'
import { context } from '@/core/context'
import { alert, loading, once } from '@/core/feedback'
import { http, type Params, type Request } from '@/core/http'
import { back } from '@/core/screens'
import {
  checkQrCode,
  commaList,
  findTypeList,
  findWzNamesList,
  payloadOf,
  getMaterialId,
  getMaterialInfo,
  isCount,
  type Label,
  storeQuery,
  type MaterialRecord,
  onceBound,
  pDateA,
  refuseLabel,
  scanLabel,
} from '@/domain/material/labels'
import { byId } from '@/kit/draft/lookUps'
import { saving } from '@/kit/draft/saving'
import type { Field } from '@/kit/form/fields'
import { guardUnsaved } from '@/kit/form/unsaved'
import { loadOnce } from '@/kit/load/loadOnce'
import { suggestions } from './suggestions'

const refuse = (title: string, text: string) => void alert(title, text)
const refuseCount = () => refuse('请输入物资数量', '物资数量为正整数')
const refuseDate = () => refuse('请填写生产日期', '生产日期不能为空')
const remember = (record: MaterialRecord, pDate: string, qrCodeName: string) =>
  context.scanHistory?.unshift({ ...record, pDate, qrCodeName })

/** What binding one label and binding many have in common: the material, its date and its sub-materials. */
function bindingForm(batch: boolean) {
  const whole = { isSub: 'false', subNum: '1' }
  const pageData = reactive({ typeId: '', materialId: '', pDate: '', remark: '', sdNo: '', num: '', ...whole })
  const state = reactive({
    typeList: [] as { id: string; name: string }[],
    wzNamesList: [] as MaterialRecord[],
    Onedata: undefined as MaterialRecord | undefined,
  })
  const types = loadOnce(async () => (state.typeList = await findTypeList()))

  async function typeChange(type?: { id: string }) {
    const typeId = (pageData.typeId = type?.id ?? '')
    state.wzNamesList = []
    nameInput.clear()
    void materialChange()
    const names = typeId ? await findWzNamesList(typeId) : []
    if (typeId === pageData.typeId) state.wzNamesList = names
  }
  function materialChange({ id = '' } = {}) {
    Object.assign(pageData, { materialId: id, ...whole })
    state.Onedata = undefined
    return loadRecord()
  }
  async function loadRecord() {
    const id = pageData.materialId
    const record = id && (await getMaterialInfo({ id, mdId: '' }))
    if (!record || id !== pageData.materialId) return
    state.Onedata = record
    // the record decides, also over what was chosen while it was on its way
    const split = { isSub: 'true', subNum: String(record.materialNum) }
    Object.assign(pageData, Number(record.materialNum) > 1 ? split : whole)
  }
  const typeInput = suggestions(
    () => state.typeList,
    type => type.name,
    typeChange,
  )
  const nameInput = suggestions(
    () => state.wzNamesList,
    entry => entry.materialName,
    materialChange,
  )

  function isSub2() {
    if (pageData.isSub === 'false' || !state.Onedata || Number(state.Onedata.materialNum) > 1) return
    refuse('提示', '该物资不含子物资')
    pageData.isSub = 'false'
  }
  const fields: Field<typeof pageData>[] = [
    { key: 'num', label: '物资数量', type: 'number', required: true, when: () => batch },
    { key: 'pDate', label: '生产日期', date: {}, required: true, readonly: ({ materialId }) => !materialId },
    { key: 'sdNo', label: '设备编号', when: () => !batch },
    { key: 'remark', label: '备注' },
    {
      key: 'isSub',
      label: '是否含子物资',
      type: 'radio',
      items: [
        { label: '是', value: 'true' },
        { label: '否', value: 'false' },
      ],
      when: ({ materialId }) => batch || !!materialId,
      changed: isSub2,
    },
    { key: 'subNum', label: '子物资数量', type: 'number', required: true, when: ({ isSub }) => isSub === 'true' },
  ]

  const save = saving({
    keptAs: 'binding',
    about: (label: string) => label,
    async send(_label: string, request: Request) {
      return !!payloadOf(await http(request)) || refuse('保存失败', '请确认参数')
    },
    lookUp: byId(
      ({ label, mId }) =>
        onceBound(label, async () => ((await getMaterialId(label)) === String(mId) ? label : undefined)),
      (label: string) => ({ label, mId: pageData.materialId }),
    ),
  })
  /** Binds the labels with these ids and numbers, and goes back to the history. */
  async function bind(url: string, own: Params, labels: string[], numbers: string[]) {
    // without its record, a material with sub-materials would be bound as one that has none
    if (!state.Onedata) await loading(loadRecord)
    const { materialId: mId, pDate, remark, isSub: sub, subNum } = pageData
    if (sub === 'true' && !isCount(subNum)) return refuseCount()
    const by = { 'updateBy.id': context.user.id, 'createBy.id': context.user.id }
    // a count that is out of sight cannot be put right
    const params = { mId, remark, pDate, sub, subNum: isCount(subNum) ? subNum : 1, ...by, ...own }
    if (!(await save(labels[0], storeQuery(url, params)))) return
    const record = state.Onedata ?? { id: mId, materialName: nameInput.state.text }
    for (const number of numbers) remember(record, pDate, number)
    void alert('编码绑定', '保存完成')
    back()
  }

  return { state, pageData, types, typeInput, nameInput, fields, bind }
}
export type BindingForm = ReturnType<typeof bindingForm>

export interface Scanned {
  qrCode: string
  qrCodeName: string
  /** The material that the label is bound to; null for a free one. */
  materialId: string | null
}

/** A label that is bound already is only shown. */
function boundLabel({ qrCode, qrCodeName }: Scanned, id: string) {
  const shown = reactive<{ Onedata?: MaterialRecord }>({})
  refuseLabel('当前二维码已绑定')
  const state = loadOnce(async () => {
    shown.Onedata = await getMaterialInfo({ id, mdId: qrCode })
    if (!shown.Onedata) return false
    remember(shown.Onedata, pDateA(shown.Onedata), qrCodeName)
  })
  return { state, shown }
}
function freeLabel({ qrCode, qrCodeName }: Scanned) {
  const form = bindingForm(false)
  const { pageData } = form
  guardUnsaved(() => pageData)
  const saveCheck = () => !pageData.materialId
  const save = once(async () => {
    if (saveCheck()) return
    if (!pageData.pDate) return refuseDate()
    await form.bind('/Material/saveQrCodeRelation', { cId: qrCode, sdNo: pageData.sdNo }, [qrCode], [qrCodeName])
  })
  return { form, saveCheck, save }
}
export const scanBindCtrl = (label: Scanned) =>
  label.materialId ? { bound: boundLabel(label, label.materialId) } : { free: freeLabel(label) }

interface Entry {
  indexNum: number
  qrCode: string
  mdName: string
  remark: string
  /** It is selected. */
  state: boolean
}

export function scanBatchCtrl() {
  const form = bindingForm(true)
  const { pageData } = form
  const list = reactive({ data: [] as Entry[], selectAll: true })
  guardUnsaved(() => [pageData, list.data])
  const selected = () => list.data.filter(entry => entry.state)
  const saveCheck = () => !form.state.Onedata || !list.data.length

  async function add({ id: qrCode, number: mdName, remark }: Label) {
    if (!(await checkQrCode(qrCode))) return refuseLabel('您扫描的二维码无法使用')
    if (list.data.some(entry => entry.qrCode === qrCode)) return refuseLabel('该二维码已扫描')
    list.data.push({ indexNum: list.data.length + 1, qrCode, mdName, remark, state: true })
  }
  const scan = once(async () => {
    const label = await scanLabel()
    if (label) await loading(() => add(label))
  })
  function all() {
    list.selectAll = !list.selectAll
    for (const entry of list.data) entry.state = list.selectAll
  }
  const save = once(async () => {
    const entries = selected()
    if (saveCheck()) return
    if (!isCount(pageData.num)) return refuseCount()
    if (!pageData.pDate) return refuseDate()
    if (entries.length !== Number(pageData.num)) return refuse('请确认物资数量', '物资数量应与二维码数量相同')
    const ids = entries.map(entry => entry.qrCode)
    await form.bind(
      '/Material/saveQrCodeRelationBatch',
      { cId: commaList(ids) },
      ids,
      entries.map(entry => entry.mdName),
    )
  })

  return { form, list, selected, saveCheck, scan, all, save }
}
