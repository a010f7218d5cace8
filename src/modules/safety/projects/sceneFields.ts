import { personField, teamItems } from '@/domain/pick/staff'
import type { Field } from '@/kit/form'
import { devicesOf, type Scene } from './requests'

/** A scene as its form holds it, with the names of its team and of the person in charge. */
export type SceneValues = Scene & {
  deptName: string
  userName: string
}

/** The fields of a scene's form. A stored scene also has to say how far its work is, and how it has ended. */
export function sceneFields(isStored: boolean) {
  const first: Field<SceneValues>[] = [
    {
      key: 'deptId',
      labelKey: 'deptName',
      label: '班组',
      offers: teamItems,
      knownOnly: true,
      empties: ['userId', 'userName'],
      required: true,
    },
    personField<SceneValues>({
      key: 'userId',
      labelKey: 'userName',
      label: '负责人',
      station: ({ deptId }) => deptId,
      // somebody who has left the team since has no name here
      knownOnly: true,
      required: true,
    }),
    { key: 'address', label: '地址', type: 'area', required: true },
    { key: 'jobRemarks', label: '工作内容', type: 'area', required: true },
    { key: 'jobType', label: '作业类型', dict: 'SE_WORK_TYPE', knownOnly: true, required: true },
    { key: 'status', label: '开工状态', dict: 'WORK_PROCESS', knownOnly: true, required: true },
  ]
  const progress: Field<SceneValues> = {
    key: 'percent',
    label: '现场进度',
    type: 'number',
    unit: '%',
    required: isStored,
    missing: '请填写现场进度！',
  }
  const device: Field<SceneValues> = { key: 'deviceId', label: '监控设备', dict: devicesOf('22'), knownOnly: true }
  const begin: Field<SceneValues> = {
    key: 'startRemarks',
    label: '开工说明',
    type: 'area',
    required: true,
    missing: '请填写开工说明！',
  }
  const end: Field<SceneValues> = {
    key: 'endRemarks',
    label: '收工说明',
    type: 'area',
    required: isStored,
    missing: '请填写收工说明！',
  }
  return { first, progress, device, begin, end }
}
