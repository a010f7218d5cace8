import { toast } from '@/core/feedback'
import type { Field } from '@/kit/form'
import { photoList, smallGallery, toMember } from '@/kit/photos'
import { type Gathered, handedBack, purchased, scrapped } from './inboundRows'
import type { InboundRow, ReceiptLine } from './requests'
import type { Inbound } from './saveInbound'

// what an inbound holds, and what it is opened with

export interface InboundParams {
  /** The type of the inbound; without it the user chooses one. */
  rkType?: string
  /** The applications that it ends, each id followed by a comma; the repair list calls them `ids`. */
  sqdId?: string
  ids?: string
  /** Their kind: "01" repair, "02" scrap, "03" inspection. */
  sqdType?: string
  /** The repaired or scrapped items, which are listed by the numbers of their labels. */
  wzwxrkList?: readonly { mdName?: string }[]
  wzbfrkList?: readonly { mdName?: string }[]
  /** The line of a purchase receipt. The receipt's list has put into `rNum` what is still to come in. */
  rksqInfo?: ReceiptLine
}
export interface Form extends Gathered, Inbound {
  gysName: string
  attached: string[]
  /** The numbers of the labels whose items the user has taken out. */
  deleted?: string[]
}
/** What has still to be seen to when these items are booked. */
export interface Booked extends Pick<InboundParams, 'sqdId' | 'sqdType'> {
  rows: Pick<InboundRow, 'id' | 'mdId'>[]
  attached: string[]
}

/** The `sqdType` of an application for inspection. */
export const inspection = '03'
export const rkTypes = [
  { value: purchased, label: '采购入库' },
  { value: handedBack, label: '归还入库' },
  { value: '04', label: '检测入库' },
  { value: '05', label: '维修入库' },
  { value: scrapped, label: '报废入库' },
]
const damage = [
  { value: '02', label: '未损坏' },
  { value: '01', label: '已损坏' },
]
export const rowFields: Field<InboundRow>[] = [
  { key: 'sjSpecification', label: '实际规格' },
  { key: 'isDamaged', label: '是否损坏', type: 'radio', items: damage, empties: ['isDamagedRemark'] },
  { key: 'isDamagedRemark', label: '损坏说明', when: row => row.isDamaged === '01' },
]

export function attachments(set: (stored: string[]) => void) {
  const photos = photoList({
    camera: { quality: 100, targetWidth: 700, targetHeight: 900, saveToPhotoAlbum: true, correctOrientation: true },
    gallery: smallGallery,
    to: toMember({ url: '/Material/saveFile', fields: () => ({}), set: all => set(all.map(({ path }) => path)) }),
    // the server answers an upload with "path,name"
    caption: (at): string => photos.photos[at].path?.split(',')[1] ?? '',
    taken: () => toast('上传成功', 'bottom'),
    notSent: '上传文件',
  })
  return photos
}
