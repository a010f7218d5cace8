import { reactive, toRef } from 'vue'
import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { http, type Params } from '@/core/http'
import { hasStored, withReason } from '@/core/refusals'
import { back } from '@/core/screens'
import {
  commaList,
  findTypeList,
  findWzNamesList,
  getMaterialId,
  getMaterialInfo,
  isCount,
  type MaterialRecord,
  onceBound,
  storeQuery,
} from '@/domain/material/labels'
import { byId, haveCommon, keepEntered } from '@/kit/saving'
import type { Field } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { suggestions } from './suggestions'

export const refuseCount = () => void alert('请输入物资数量', '物资数量为正整数')
/** Puts an item on top of the list of `scanList`. */
export const remember = (record: MaterialRecord, pDate: string, qrCodeName: string) =>
  context.scanHistory?.unshift({ ...record, pDate, qrCodeName })

/** The numbers of labels, by their ids. */
type Labels = Record<string, string>
/** The form for the material that a free label is stuck on; with a `batch` it is for many labels at once. */
export function bindingForm(batch?: object) {
  const withoutSubs = { isSub: 'false', subNum: '1' }
  const pageData = reactive({ typeId: '', materialId: '', pDate: '', remark: '', sdNo: '', num: '', ...withoutSubs })
  const state = reactive({
    typeList: [] as { id: string; name: string }[],
    wzNamesList: [] as MaterialRecord[],
    Onedata: undefined as MaterialRecord | undefined,
  })
  const types = loadOnce(async () => (state.typeList = await findTypeList()))

  async function typeChange(type?: { id: string }) {
    const typeId = type?.id ?? ''
    // if the user picks the same type again, all that he has entered since stays. `materialChange` does the same
    if (typeId && typeId === pageData.typeId) return
    pageData.typeId = typeId
    state.wzNamesList = []
    nameInput.clear()
    void materialChange()
    await loadNames()
  }
  async function loadNames() {
    const { typeId } = pageData
    const names = typeId ? await findWzNamesList(typeId) : []
    if (typeId === pageData.typeId) state.wzNamesList = names
  }
  function materialChange({ id = '' } = {}) {
    if (id && id === pageData.materialId && state.Onedata) return
    Object.assign(pageData, { materialId: id, ...withoutSubs })
    state.Onedata = undefined
    return loadRecord()
  }
  async function loadRecord() {
    const id = pageData.materialId
    const record = id && (await getMaterialInfo({ id, mdId: '' }))
    if (!record || id !== pageData.materialId) return
    state.Onedata = record
    // this replaces what the user may have chosen before the record has come
    const withSubs = { isSub: 'true', subNum: String(record.materialNum) }
    Object.assign(pageData, Number(record.materialNum) > 1 ? withSubs : withoutSubs)
  }
  const typeInput = suggestions(
    () => state.typeList,
    type => type.name,
    typeChange,
  )
  const names = suggestions(
    () => state.wzNamesList,
    entry => entry.materialName,
    materialChange,
  )
  const nameInput = {
    ...names,
    focus() {
      names.focus()
      // they could not be had, or the phone has ended the client since
      if (!state.wzNamesList.length) void loadNames()
    },
  }
  const kept = keepEntered({
    pageData,
    record: toRef(state, 'Onedata'),
    type: typeInput.entered,
    name: nameInput.entered,
    ...(batch && { batch }),
  })

  /** Takes back the answer 是 for a material that has no sub-materials. */
  function isSub2() {
    if (pageData.isSub === 'false' || !state.Onedata || Number(state.Onedata.materialNum) > 1) return
    void alert('提示', '该物资不含子物资')
    pageData.isSub = 'false'
  }
  const fields: Field<typeof pageData>[] = [
    { key: 'num', label: '物资数量', type: 'number', required: true, when: () => !!batch },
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
      when: ({ materialId }) => !!batch || !!materialId,
      changed: isSub2,
    },
    { key: 'subNum', label: '子物资数量', type: 'number', required: true, when: ({ isSub }) => isSub === 'true' },
  ]

  const save = kept.saving({
    // the same labels can be bound one by one, and in a batch
    keptAs: 'binding',
    about: (labels: Labels) => Object.keys(labels),
    overlaps: haveCommon,
    // the label is taken
    single: !batch,
    async send(labels: Labels, params: Params) {
      const ids = Object.keys(labels)
      const request = batch
        ? storeQuery('/Material/saveQrCodeRelationBatch', { ...params, cId: commaList(ids) })
        : storeQuery('/Material/saveQrCodeRelation', { ...params, cId: ids[0], sdNo: pageData.sdNo })
      const answer = await http(request)
      return (hasStored(answer, '0') && !!answer.t) || void alert('保存失败', withReason('请确认参数', answer))
    },
    lookUp: byId(
      ({ label, mId }) =>
        onceBound(label, async () => ((await getMaterialId(label)) === String(mId) ? label : undefined)),
      (labels: Labels, { mId }: Params) => ({ label: Object.keys(labels)[0], mId }),
    ),
    settled(_answer, labels) {
      const { materialId: id, pDate } = pageData
      const record = state.Onedata ?? { id, materialName: nameInput.state.text }
      for (const number of Object.values(labels)) remember(record, pDate, number)
      void alert('编码绑定', '保存完成')
      back()
    },
  })
  /** Binds these labels, each with its number under its id, and goes back to the list. */
  async function bind(labels: Labels) {
    if (!state.Onedata) {
      // the record says whether there are sub-materials: if so, the number that the user has entered by now stays
      const counted = pageData.isSub === 'true' && pageData.subNum
      await loading(loadRecord)
      if (counted && pageData.isSub === 'true') pageData.subNum = counted
    }
    const { materialId: mId, pDate, remark, isSub: sub, subNum } = pageData
    if (sub === 'true' && !isCount(subNum)) return refuseCount()
    const by = { 'updateBy.id': context.user.id, 'createBy.id': context.user.id }
    // a wrong `subNum` may be left from before the user chose 否, which hides its field: it counts as 1
    const params = { mId, remark, pDate, sub, subNum: isCount(subNum) ? subNum : 1, ...by }
    await save(labels, params)
  }

  return { state, pageData, types, typeInput, nameInput, fields, bind, by: save.by }
}
export type BindingForm = ReturnType<typeof bindingForm>
