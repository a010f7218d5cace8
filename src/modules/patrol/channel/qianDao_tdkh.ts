import { context } from '@/core/context'
import { alert, busy, choose } from '@/core/feedback'
import { RequestFailed } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition, type Position } from '@/core/position'
import { onNewDay } from '@/core/renewal'
import { loadOnce, unrefused, unrefusedBare } from '@/kit/load'
import { reactive, watch } from 'vue'
import { filesOfType } from '@/domain/visit/requests'
import { signIn } from '@/domain/visit/signIn'
import { placeFields } from '@/domain/visit/target'
import { closeWithTask } from '@/domain/visit/taskOfDay'
import { onServer } from '@/kit/record/storedFiles'
import {
  type ChannelItem,
  type ChannelRecord,
  isOfEarlierDay,
  noteAnswered,
  recordRequest,
  recordSince,
  reportChannel,
} from './channel'
import { channelFiles } from './channelFiles'
import { channelTowers } from './channelTowers'

export interface ChannelVisitParams {
  /** The list's own row, not a copy of it: the check-in is noted in it, and the list shows that. */
  tongdaoItem: ChannelItem
  /** Whether the towers of the channel are photographed too. */
  points?: boolean
}

/** The patrol of a channel: checking in with a photo, and adding photos and clips. */
export function qianDao_tdkhCtrl({ tongdaoItem, points = false }: ChannelVisitParams) {
  const channel = reactive(tongdaoItem)
  const taskFlag = channel.taskFlag ? 1 : 0
  const state = reactive({
    record: undefined as ChannelRecord | undefined,
    /** False when the record is somebody else's, or the server takes no more photos for it. */
    active: String(channel.activeFlag ?? 1) === '1',
    currentPosition: undefined as Partial<Position> | undefined,
    qiandaoPic: '',
    qiandaoPosition: undefined as { addr?: string; time?: string } | undefined,
  })
  const files = channelFiles(
    () => channel.opid,
    () => state.currentPosition?.addr ?? '',
  )

  const checkIn = signIn({
    // the titles of the alerts about the distance, a refusal, and a lost connection
    titles: ['通道巡视', '通道看护', '签到'],
    object: () => ({ signLng: channel.signLng, signLat: channel.signLat, tongdaoFlag: 1, objId: channel.id }),
    fields: at => ({
      ...placeFields(at),
      altitude: at.altitude ?? '',
      opuserid: context.user.id,
      username: context.user.empName,
      channelId: channel.id,
      signDistance: channel.signDistance,
      tdkhFlag: 1,
      taskFlag,
      dayTaskId: channel.dayTaskId,
      weekTaskId: channel.weekTaskId ?? '',
      dwhFlag: points ? 1 : undefined,
    }),
    photo: at => ['通道看护(签到)', at.addr ?? ''],
    existing: since => recordSince(channel, since),
    // the list's row outlives this page: opened again, it still knows of a check-in that got no answer
    memory: channel,
    done({ opid }, at, time, photo) {
      channel.opid = opid
      // when a later check-in here gets no answer, `recordSince` must not find this record instead
      noteAnswered(channel)
      state.currentPosition = at
      state.qiandaoPic = photo ?? ''
      state.qiandaoPosition = { addr: at.addr, time }
    },
  })

  /** Shows the patrol as the server has it. False when it has none. */
  async function loadDate() {
    const { ttop } = await unrefusedBare<{ ttop?: ChannelRecord }>(recordRequest(channel.opid))
    if (!ttop) return false
    state.record = ttop
    if (String(ttop.canPaiZhao) === '0' || ttop.opuserid !== context.user.id) state.active = false
    state.qiandaoPic = onServer(filesOfType(ttop, 'checkIn')[0]?.filepath)
    state.qiandaoPosition = { addr: ttop.inXxdz, time: ttop.intime }
    await files.show(ttop)
  }
  /** The position for the watermarks. A failure is not told: the check-in asks for a position of its own. */
  async function firstPosition() {
    state.currentPosition = await getPosition({ quiet: true }).catch(() => undefined)
  }
  /** Loads the record. Without a connection the page opens all the same, as photos and clips can wait on the phone. */
  async function loadWhereConnected() {
    try {
      return await loadDate()
    } catch (failure) {
      if (!(failure instanceof RequestFailed) || failure.status > 0) throw failure
      if (isOfEarlierDay(channel)) state.active = false
      void firstPosition()
      await Promise.all([files.photos.restore(), files.clips.restore()])
    }
  }
  const loading = loadOnce(async () => {
    if (channel.opid) return loadWhereConnected()
    void firstPosition()
  })
  watch(
    () => context.internetStatus,
    online => {
      if (online && channel.opid && !state.record) void loading.again()
    },
  )

  // yesterday's patrol takes no more photos; today's is opened from the list
  onNewDay(() => {
    if (channel.opid) state.active = false
  })
  closeWithTask(() => !!channel.dayTaskId && !channel.opid)

  /** Photos and clips belong to the record that the check-in makes: before that the user is told to check in. */
  const afterCheckIn = (work: () => Promise<unknown>) => () =>
    channel.opid ? work() : alert('通道看护', points ? '请先对通道签到再进行操作' : '请先签到再进行操作')

  /** Lists the towers around the place of the check-in; before it, those around the user. */
  async function viewTowersNearBy() {
    const towers = await busy('加载中...', async () => {
      const { inJdGps, inWdGps } = state.record ?? {}
      if (inJdGps) state.currentPosition = { lontitude: inJdGps, latitude: inWdGps }
      else if (!channel.opid || !state.currentPosition) state.currentPosition = await getPosition()
      const { lontitude: longitudeBaidu, latitude: latitudeBaidu } = state.currentPosition
      const params = { longitudeBaidu, latitudeBaidu, userid: context.user.id, taskFlag: 1, tdkhFlag: 1 }
      return asList(await unrefused<{ towerName: string }[]>({ method: 'get', url: '/map/chooseSignTower', params }))
    })
    if (!towers.length) return alert('附近杆塔', '附近暂无杆塔')
    await choose(
      '附近杆塔',
      towers.map(({ towerName }) => ({ text: towerName })),
    )
  }

  return {
    channel,
    state,
    loading,
    checkIn,
    async qiandao() {
      if (!channel.opid) await checkIn.run()
    },
    files,
    towers: points ? channelTowers(channel) : undefined,
    takePhoto: afterCheckIn(files.takePhoto),
    video: afterCheckIn(files.video),
    viewTowersNearBy,
    gotoDangerForTongdao: () => reportChannel(channel, state.record),
  }
}
