import { alert, busy, choose, confirm, showToastTop } from '@/core/feedback'
import { asList } from '@/core/locals'
import { enterInto } from '@/kit/form'
import { type Destination, isFresh, onPhone, type Photo, photoGroup, photoList, type PhotoListOf } from '@/kit/photos'
import { cloudPath } from '../cloud'
import { pictureTypes } from './assumed'
import type { DayRecord, PictureGroup } from './record'

type Holder = () => Pick<DayRecord, 'recordPicTypeList'>
const groupsOf = (holder: Holder) => holder().recordPicTypeList ?? []
const within = (photos: Photo[], { picType }: PictureGroup) => photos.filter(photo => photo.group === picType)

/**
 * The photos of a record. Those of a picture type go up as files, type by type; those of a defect stay on the phone,
 * and travel inside the record. `holder` returns the record that has the picture types.
 */
export function recordPhotos(record: DayRecord, companyName: string | undefined, holder: Holder) {
  const { id: recordId, groupTaskId, lineName } = record
  function to(all: () => Photo[]): Destination<Photo> {
    function fields(photo: Photo) {
      const group = groupsOf(holder).find(({ picType }) => picType === photo.group)!
      const { picType, picTypeName } = group
      const picNumber = within(all(), group).length
      return { companyName, lineName, groupTaskId, recordId, picType, picTypeName, picNumber }
    }
    const where = cloudPath('uploadJxRecordPic')
    const listed = { method: 'post', ...cloudPath('recordTaskDetail'), params: { id: recordId, groupTaskId } } as const
    const queue = () => groupsOf(holder).flatMap(group => within(all(), group))
    return onPhone<Photo>({ upload: { ...where, field: 'picFile', accepted: 'unrefused', fields, listed } })(queue)
  }
  return photoList({ to, gallery: { none: '选择出现异常情况' } })
}

/** The pictures by type, of the list's panel or of the form; `asks` is the title of the question before a deletion. */
export function pictureGroups(photos: PhotoListOf, holder: Holder, asks: string) {
  const groups = () => groupsOf(holder)
  const pictures = (group: PictureGroup) => photoGroup(photos, group.picType)
  const queue = () => groups().flatMap(group => within(photos.photos, group))
  return {
    groups,
    pictures,
    queue,
    async add() {
      const at = await choose('选择图片类型', pictureTypes, '离开')
      if (at === undefined) return
      const type = pictureTypes[at]
      if (groups().some(({ picType }) => picType === type.value)) return showToastTop('该类型已被选中')
      const group = { picType: type.value, picTypeName: type.text }
      enterInto(holder(), { recordPicTypeList: [...groups(), group] })
    },
    async remove(group: PictureGroup) {
      if (!(await confirm(asks, '是否确定删除当前类型内容?'))) return
      for (const photo of within(photos.photos, group)) await photos.drop(photo)
      enterInto(holder(), { recordPicTypeList: groups().filter(other => other !== group) })
    },
    /** True when all are on the server. After a failure only the rest is sent again. */
    async upload(text: string) {
      if (!queue().some(isFresh)) return true
      const giveUp = new AbortController()
      const send = () => photos.send({ signal: giveUp.signal })
      const left = await busy(text, send, () => giveUp.abort())
      if (left && !giveUp.signal.aborted) void alert('上传图片', `还有${left}张图片未上传。${photos.why()}`)
      return !left
    },
    /** As they are posted with the record. */
    asSent: () =>
      groups().map(group => ({
        ...group,
        recordPicFileList: [
          ...asList(group.recordPicFileList),
          ...within(photos.photos, group).map(({ file }) => ({ picPath: file })),
        ],
      })),
  }
}
export type PictureGroups = ReturnType<typeof pictureGroups>
