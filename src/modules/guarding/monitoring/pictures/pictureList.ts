import { reactive } from 'vue'
import { context } from '@/core/context'
import { loading, notice } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { goto, gotoDetail, whetherShown } from '@/core/screens'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { weekStrip } from '@/kit/dates/weekStrip'
import { type FilterMenu, pickOrAll } from '@/kit/filter/menus'
import { type Actions, listScreen, type ListScreen, serverPage, whileFull } from '@/kit/list'
import { askedAhead } from '@/kit/load'
import { onServer } from '@/kit/record/storedFiles'
import { viewPictures } from '@/kit/viewer/viewer'
import type { AssumedPictureMembers } from '../assumed'
import { type Device, devicesOf, linesWithDevices, zhuaPai } from '../devices'

export interface Picture extends AssumedPictureMembers {
  id: string
  /** The device that sent it. */
  equipid: string
  filepath: string
  towerId?: string
  /** The picture's record, by which a patrol is marked. */
  dataid?: string
}

const editions = {
  latest: { title: '实时图像监测', path: 'transPictureInfo' },
  history: { title: '历史图像', path: 'transPictureHis' },
  patrol: { title: '图像巡视', path: 'transPictureInfoForYJDX' },
}

export interface PictureListParams {
  edition: keyof typeof editions
  /** The device whose pictures it opens with. */
  item?: Device
}

/** The pictures from the towers' cameras: the latest, those of a day, or those that a patrol looks through. */
export function pictureListCtrl({ edition, item }: PictureListParams) {
  const { title, path } = editions[edition]
  const chosen = reactive({ device: null as Device | null, status: '' })
  const isShown = whetherShown()
  // the seven days until today
  const week = edition === 'history' ? weekStrip({ today: 'last' }) : undefined
  week?.onChoice(how => {
    // another week is shown without the filters of the last one
    if (how === 'turn') Object.assign(chosen, { device: null, status: '' })
  })
  const lines = askedAhead(linesWithDevices)
  /** The pictures that were marked as patrolled on this screen: the `dataid` of each, by its device's id. */
  const marks = reactive(new Map<string, string | undefined>())

  /** Shows what the server has to say about a device, mostly that it has sent no picture in this cycle. */
  async function xunShiNoPict({ towerId, equipId }: Device) {
    const answer = await http({ method: 'get', url: '/trans/xunShiNoPict', params: { towerId } })
    const stillChosen = isShown() && chosen.device?.equipId === equipId
    if (ok(answer, '1') && answer.flag && stillChosen) void notice(answer.flag, 1300)
  }
  if (item) {
    chosen.device = item
    void xunShiNoPict(item)
  }
  async function xunshi({ equipid, towerId, dataid, filepath }: Picture) {
    const params = { towerId, recordId: dataid, weipaiFilePath: filepath }
    const answer = await loading(() => http({ method: 'get', url: '/trans/xunshi', params }))
    const isRefused = ok(answer, '0') // any other status means success
    if (isRefused) return notice(answer.flag || '巡视标记失败', 1300)
    marks.set(equipid, dataid)
  }

  const actions: Record<typeof edition, (picture: Picture) => Actions> = {
    latest: picture => [
      { label: '抓拍', run: () => zhuaPai(picture.equipid) },
      { label: '推送', look: 'minor', run: () => gotoDetail('messagePush', picture) },
      { label: '详情', look: 'minor', run: () => goto('transPictureDetail', { equipid: picture.equipid }) },
    ],
    history: () => [],
    // one picture marks its device as patrolled: the others of that device lose their button
    patrol: picture => [
      !marks.has(picture.equipid) && { label: '标记已巡视', look: 'main', run: () => xunshi(picture) },
    ],
  }
  const isMarked = ({ equipid, dataid }: Picture) => marks.has(equipid) && marks.get(equipid) === dataid
  const screen: ListScreen<Picture> = listScreen<Picture>({
    title,
    period: week,
    empty: '暂无图片',
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        method: 'get',
        url: `/trans/${path}`,
        params: {
          nowUserId: context.user.id,
          equipid: chosen.device?.equipId,
          // "2026-1-5": this server wants no leading zeros
          rtime: week?.day.replaceAll('-0', '-'),
        },
        success: '1',
        paging: whileFull(10, { names: ['currentPage'] }),
      }),
    // the server does not filter by status. A picture without a status is shown under "正常" and "异常"
    shows({ status }) {
      if (!chosen.status || !status) return true
      return chosen.status === (String(status) === '1' ? '正常' : '异常')
    },
    row: picture => ({
      title: nameOfTower(picture) || picture.equipName,
      right: isMarked(picture) ? '已巡视' : undefined,
      tone: 'good',
      lines: [[picture.equipName, spokenTime(picture.rtime)].filter(Boolean).join(' · ')],
    }),
    open: picture =>
      viewPictures(
        screen.rows.map(row => onServer(row.filepath)),
        screen.rows.indexOf(picture),
      ),
    actions: picture => actions[edition](picture),
  })

  async function transPicture() {
    const line = await pickOrAll('线路', await loading(lines), listed => listed.lineName, '全部线路')
    if (line === undefined) return
    const devices = await loading(() => devicesOf(line?.id))
    const device = await pickOrAll('监测装置', devices, nameOf, line ? '全部线路的装置' : '全部装置')
    const hasClosed = device === undefined
    const isSame = !!device && device.equipId === chosen.device?.equipId
    if (hasClosed || isSame) return
    chosen.device = device
    if (device && edition === 'patrol') void xunShiNoPict(device)
    await screen.restart()
  }
  async function changStatus() {
    const status = await pickOrAll('状态', ['正常', '异常'], text => text)
    if (status === undefined) return
    chosen.status = status ?? ''
    await screen.restart()
  }
  const menus = (): FilterMenu[] => [
    { name: '全部装置', chosen: chosen.device ? nameOf(chosen.device) : '', open: transPicture },
    ...(edition === 'patrol' ? [] : [{ name: '状态', chosen: chosen.status, open: changStatus }]),
  ]
  return { screen, menus }
}
const nameOf = ({ name, towerNo, equipId }: Device) => name ?? towerNo ?? equipId
