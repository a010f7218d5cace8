/*
 * Answers the requests for supervision by photos taken in a fixed order. A record is first created
 * without photos, each upload of the type aqgk then adds one to it, and a later save changes its
 * status. The records are stored in supervisions beside those with checklists.
 */
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { pictureTypes } from '../session/uploads'
import { found, lacks, supervisions } from './checklists'

addMenus('作业安全', 1405, ['顺序拍照监督', 'xunshiSb'])

/**
 * The place in the list, counted from 1, is the fileType under which a photo is sent.
 */
const items: Record<string, string[]> = {
  1: ['班会前拍照', '派工单', '安全工器具'],
  2: ['班会前拍照', '工作票', '危险点控制卡', '作业现场围栏'],
}

pictureTypes.aqgk = (path, { job_id, fileType }, world) => {
  const record = found(world, job_id)
  if (!record) return 'error'
  const photos = [...(record.photos ?? []), { type: fileType, filePath: path.slice(1) }]
  // Puts photos in the fixed order even if they arrive otherwise; the comparison is by number, as
  // text would put 10 before 2.
  record.photos = photos.sort((photo, other) => Number(photo.type) - Number(other.type))
  return ''
}

export const answers: Answers = {
  'POST /security/findListByjobType': ({ jobType }) =>
    yes(
      items[jobType]?.map((name, at) => ({ fileType: at + 1, name })),
      '1',
    ),
  'POST /security/findListForRecordUpdate'({ id }, world) {
    const photos = found(world, id)?.photos
    if (!photos) return no('记录不存在', '0')
    const of = (type: string) => photos.filter(photo => photo.type === type)
    // Groups by type: two photos of type 1 come as one list under the key 1.
    return yes(Object.fromEntries(photos.map(({ type }) => [type, of(type)])), '1')
  },
  'POST /security/addOlvuJobRecord'(params, world, { user }) {
    const { id, type, userId, remark } = params
    if (lacks(params, 'groupid type userId status remark jdGps wdGps')) return no('保存失败', '0')
    const record = id && found(world, id)
    // An id that is sent but unknown is refused; only a request without one creates a record.
    if (id && !record) return no('记录不存在', '0')
    if (record) {
      Object.assign(record, { status: params.status })
      return yes(id, '1')
    }
    const made = { id: world.newId(), type, userId, remark: decodeURI(remark), status: '1', createDate: now() }
    const who = { userName: world.person(userId)?.empName, companyId: user?.companyId }
    supervisions(world).unshift({ ...made, ...who, generation: 'photos', photos: [] })
    return yes(made.id, '1')
  },
}
