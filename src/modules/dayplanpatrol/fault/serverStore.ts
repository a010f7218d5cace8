import { uriText } from '@/core/decodedTwice'
import { busy, showToastTop } from '@/core/feedback'
import { http, ok, type Request, RequestFailed } from '@/core/http'
import { refusalText, store } from '@/core/refusals'
import { remover } from '@/domain/danger/attachments'
import { closeOrder } from '@/domain/local/faults'
import { counted, serverPage } from '@/kit/list'
import { onServer } from '@/kit/record/storedFiles'
import { type FaultOrder, type FaultStore, isSubmitted, type OrderDetail, photoName } from './records'
import { towersIn, towerString } from './sections'

const headers = { Accept: '*' }

export const detailOf = (id: string): Request => ({
  method: 'get',
  url: '/faultPatrol/getDetail',
  params: { id },
  headers,
})
/** An order as the server has it now, with what has been saved of its search; nothing where the server refuses. */
export const storedSearch = async (id: string) =>
  (await http<OrderDetail | undefined>({ ...detailOf(id), quiet: true })).t

export const serverStore = ({ id, patrolNo, patrolStatus, faultRegister }: FaultOrder): FaultStore => ({
  async load() {
    const answer = await busy('加载中...', () => http<OrderDetail | undefined>(detailOf(id)))
    if (!ok(answer, '1') || !answer.t) {
      showToastTop(refusalText(answer) || '加载失败，请重试!')
      throw new RequestFailed('/faultPatrol/getDetail', 200)
    }
    const { fList, ptList, towers, sectionName, ...order } = answer.t
    // the answer to its submission may have got lost
    if (isSubmitted(order)) await closeOrder(id).catch(() => {})
    return {
      order: { ...order, faultRegister: order.faultRegister ?? faultRegister },
      place: {
        towers: towersIn(towers ?? '', ptList ?? []),
        towerNoStr: sectionName ?? '',
      },
      photos: (fList ?? []).map(photo => ({
        id: photo.id,
        name: photo.fileName,
        // the path may be "img\photo.jpg"
        preview: onServer(photo.filePath?.replace('\\', '/')),
      })),
    }
  },

  towers: (pageNo, search) =>
    serverPage(pageNo, {
      method: 'post',
      url: '/faultPatrol/getTowerList',
      // the server decodes the text a second time
      params: { towerNo: uriText(search), lineId: faultRegister?.lineId },
      success: '1',
      paging: counted(12),
    }),
  noTowers: '没有找到杆塔',

  photos: {
    upload: {
      url: '/faultPatrol/upload',
      accepted: 'unrefused',
      fields: (_photo, index) => ({ faultId: id, imgName: photoName(index), patrolNo, patrolStatus }),
      listed: detailOf(id),
    },
    remove: remover('/faultPatrol/deletePic'),
  },

  async save({ startTimeStr, faultFound, spotWeather, profile, towers }, photos, saveType) {
    const unsent = await photos.send()
    if (unsent) {
      showToastTop(photos.why('上传失败，请检查网络是否连接！'))
      return false
    }
    const params = { id, startTimeStr, faultFound, spotWeather, profile, towers: towerString(towers), saveType }
    if (!(await store({ method: 'post', url: '/faultPatrol/saveDate', params, headers, success: '1' }))) return false
    // the search has arrived, also where the phone's database cannot be written
    if (saveType === '2') await closeOrder(id).catch(() => {})
    return true
  },
})
