import { context } from '@/core/context'
import { readDate } from '@/core/dates'
import { alert } from '@/core/feedback'
import { type Answer, ok } from '@/core/http'
import { hasStored } from '@/core/refusals'
import type { StateTaking } from '@/core/screens'
import { format } from '@/kit/dates/format'
import { type Field, textOf } from '@/kit/form'
import { type Time, timeText } from '../sheet'
import { lightningGroups, saveLineXRayScanning } from './assumed'
import { type ControlRecord, post, postRecord, type RecordItem } from './requests'

type Key = keyof ControlRecord
type RecordState = StateTaking<{ item: RecordItem }>

/** All in which the kinds of control record differ. */
export interface Kind {
  title: string
  /** The tile that begins a new one. */
  adds: { label: string; icon: string; state: RecordState }
  /** In the order of their checks. */
  fields: Field<ControlRecord>[]
  photos?: {
    photoCode: string
    /** `lacking` is the alert for a group that must have a photo. */
    groups: { code: string; label: string; lacking?: [title: string, text: string] }[]
    /** A photo can be taken off the record again. */
    removable?: boolean
  }
  /** Asks for the record that is to be filled; nothing when the server has none. */
  toFill(item: RecordItem): Promise<ControlRecord | undefined>
  /** Asks for the record that is to be signed. */
  toSign(item: RecordItem): Promise<ControlRecord | undefined>
  /** Sends what was entered; `loaded` is the record as the server gave it. */
  save(entered: ControlRecord, loaded: ControlRecord, item: RecordItem): Promise<Answer<{ id?: string }>>
  saved(answer: Answer<{ id?: string }>): boolean
  /** The alert after a save. A kind without one is signed on the same screen on which it is filled. */
  savedText?: string
  /** Its code in the list of a sheet's unfinished records. */
  pageType: string
  /** The code of its signatures. */
  signType: string
  signedOn: RecordState
  signatures: 'groupSignList' | 'operatorSignList'
}

const text = (key: Key, label: string, type?: 'area'): Field<ControlRecord> => ({ key, label, type, required: true })
const time = (key: Key, label: string): Field<ControlRecord> => ({ ...text(key, label), date: { kind: 'second' } })
const tower = text('runRodNum', '运行杆塔')
const deviceType = text('deviceType', '设施类别')
const deviceName = text('deviceName', '设施名称')
const checkDate = time('checkDate', '检查时间')
const installed = [tower, deviceType, text('installLocation', '安装位置'), deviceName, text('installNum', '安装数量')]

async function getLightningRecord({ id = '', rwdId = '' }: RecordItem) {
  const answer = await post('getLightningRecord', { id, rwdId })
  return ok(answer, '0') ? answer.t : undefined
}
const lightning: Kind = {
  title: '防雷设施安装管控记录',
  adds: { label: '新增防雷安装', icon: 'add-o', state: 'workLightningDetail' },
  // only the date is required: signing saves the record again, and must not ask for texts that the server did not keep
  fields: [time('workDate', '工作日期'), ...installed.map(field => ({ ...field, required: false }))],
  photos: { photoCode: '01', groups: lightningGroups },
  toFill: getLightningRecord,
  toSign: getLightningRecord,
  save(entered, loaded) {
    const workDate = readDate(entered.workDate)
    const json = { ...loaded, ...entered, workDate: workDate && format(workDate, 'yyyy-MM-dd hh:mm:ss') }
    return postRecord('/jxWorkTask/saveWorkLightningRecord', json)
  },
  saved: answer => hasStored(answer, '0'),
  pageType: '11',
  signType: '01',
  signedOn: 'workLightningDetail',
  signatures: 'groupSignList',
}

interface Accessory extends Omit<Kind, 'toFill' | 'toSign' | 'save' | 'saved' | 'signatures'> {
  /**
   * Its two requests: `workDeviceInstall` asks for the task data of a new record, `workDeviceInstallRecordSelectOne`
   * for a stored record.
   */
  name: string
  saveUrl: string
  /** The task data is the new record itself, with its id. Otherwise it only says who may fill and sign the record. */
  prepared?: boolean
}
/** Members that are not sent back. */
const serversOwn = ['leader', 'operator', 'workTaskList', 'createDate', 'updateDate']

function accessory({ name, saveUrl, prepared, ...kind }: Accessory): Kind {
  const times = kind.fields.filter(field => field.date).map(field => field.key)
  return {
    ...kind,
    async toFill({ id, rwdId }) {
      const task = (await post(name, { id: prepared ? '' : undefined, leaderId: context.user.id, rwdId })).t
      if (!task) return
      const newRecord = prepared ? task : {}
      const record = id ? (await post(`${name}RecordSelectOne`, { id })).t : newRecord
      return record ? { ...record, editFlag: task.editFlag, groupList: task.groupList } : undefined
    },
    toSign: async ({ id }) => (await post(`${name}RecordSelectOne`, { leaderId: context.user.id, id })).t ?? undefined,
    save(entered, loaded, item) {
      // `loaded` may be mere task data, which is no part of the record
      const isTaskData = !prepared && !item.id
      const record = { ...(!isTaskData && loaded), ...entered }
      const dropped = [...times, ...serversOwn]
      return postRecord(saveUrl, {
        ...Object.fromEntries(Object.entries(record).filter(([key]) => !dropped.includes(key))),
        ...Object.fromEntries(times.map(key => [`${key}Str`, timeText(textOf(entered[key]))])),
        rwdId: item.rwdId,
        leaderId: context.user.id,
      })
    },
    // nobody knows which of the two codes these saves answer; one that has succeeded names the record's id
    saved: answer => !!answer.t?.id && hasStored(answer, null),
    signatures: 'operatorSignList',
  }
}

const removal: Kind = accessory({
  title: '附属设施拆除记录',
  adds: { label: '新增设施拆除', icon: 'revoke', state: 'workDeviceDemolitionAdd' },
  name: 'workDeviceDemolition',
  saveUrl: '/jxWorkTask/saveWorkDeviceDemolition',
  fields: [
    tower,
    deviceType,
    text('demolitionLocation', '拆除位置'),
    deviceName,
    text('demolitionNum', '拆除数量'),
    time('demolitionDate', '拆除时间'),
    checkDate,
  ],
  savedText: '设施拆除成功',
  pageType: '09',
  signType: '05',
  signedOn: 'workDeviceDemolitionOneXiangqing',
})
const installation: Kind = accessory({
  title: '附属设施安装记录',
  adds: { label: '新增设施安装', icon: 'setting-o', state: 'workDeviceInstallAdd' },
  name: 'workDeviceInstall',
  saveUrl: '/jxWorkTask/saveWorkDeviceInstall',
  prepared: true,
  fields: [...installed, time('installDate', '安装时间'), checkDate],
  photos: {
    photoCode: '05',
    removable: true,
    groups: [
      { code: '09', label: '安装前照片', lacking: ['请选择设备安装前照片', '请选择上传安装前照片'] },
      { code: '10', label: '安装后照片', lacking: ['请选择设备安装后照片', '请选择上传安装后照片'] },
    ],
  },
  savedText: '设施安装成功',
  pageType: '10',
  signType: '06',
  signedOn: 'workDeviceInstallOneXiangqing',
})
const xRay: Kind = accessory({
  title: 'X光扫描管控记录',
  adds: { label: '新增X光扫描', icon: 'scan', state: 'lineXRayScanningAdd' },
  name: 'lineXRayScanning',
  saveUrl: saveLineXRayScanning,
  fields: [
    tower,
    text('scanLocation', '扫描部位'),
    text('scanResult', '扫描结果', 'area'),
    time('scanDate', '扫描时间'),
    checkDate,
  ],
  savedText: '扫描记录保存成功',
  pageType: '08',
  signType: '07',
  signedOn: 'lineXRayScanningOneXiangqing',
})

export const kinds = { lightning, removal, installation, xRay }
export type KindName = keyof typeof kinds

/** The alert for the first thing that a record lacks. */
export function firstGap({ fields, photos }: Kind, record: ControlRecord): [title: string, text: string] | undefined {
  const empty = fields.find(({ key, required }) => required && !textOf(record[key]).trim())
  if (empty) return [`请输入${empty.label}`, `${empty.label}不可为空`]
  return photos?.groups.find(({ code, lacking }) => lacking && !record.workAttachmentPhotos?.[code]?.length)?.lacking
}

/** What a record says in the fields of its form, as texts that can be kept and compared. */
export const wording = ({ fields }: Kind, record: ControlRecord): ControlRecord =>
  Object.fromEntries(
    fields.map(({ key, date }) => [key, date ? timeText(record[key] as Time) : textOf(record[key]).trim()]),
  )

/** Whether the user leads the group of a record. */
export const leadsGroup = ({ savedText }: Kind, { editFlag, rwd }: ControlRecord) =>
  // of a lightning protection record, which alone has no `savedText`, `editFlag` says whether it may still be changed
  savedText ? editFlag === true : rwd?.groupLeder === context.user.id
export const notTheLeader = () => void alert('提示', '此处应由小组负责人操作,请致电联系!')
