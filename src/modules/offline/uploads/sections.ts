import { reactive } from 'vue'
import { account, context } from '@/core/context'
import { confirm, showToastTop } from '@/core/feedback'
import { goto, onShown } from '@/core/screens'
import { dangersWaiting, dsDangerRecords, myDangers } from '@/domain/local/dangers'
import { spotRecords } from '@/domain/local/spotRecords'
import { visits } from '@/domain/local/visits'
import { countWaiting, waitingSpotVisits } from '@/domain/local/visitUploads'
import { unsavedChanges } from '@/domain/offlineReport/storedReport'
import { sendDsProblem, sendProblem } from '@/domain/offlineUpload/problems'
import { spotVisitJobs } from '@/domain/offlineUpload/spotVisits'
import { type Job, uploadRun } from '@/kit/upload/uploadRun'
import { section } from '../centre/section'
import { sendSpotRecord } from './spotRecords'

const nothing = '暂无待上传数据'

/** The sections of the data centre that upload offline records, each with the number of those that wait. */
export function uploadSections() {
  const waiting = reactive({ records: 0, photos: 0, channels: 0, spots: 0, dangers: 0 })
  async function loadData() {
    const spots = (await visits.count(waitingSpotVisits())) + (await spotRecords.count({ account: account() }))
    Object.assign(waiting, await countWaiting(), { spots, dangers: await dangersWaiting() })
  }
  void loadData()
  onShown(() => void loadData())

  function visitsNote() {
    const { records, photos, channels } = waiting
    const ofTowers = records ? `(待上传:记录${records}条|图片${photos}张)` : ''
    const ofChannels = channels ? `(待上传:通道记录${channels}条)` : ''
    return ofTowers + ofChannels || nothing
  }
  /** `told` says what he has to know before. */
  const uploading = (title: string, count: () => number, upload: () => Promise<boolean>, told = async () => '') =>
    section({
      title,
      note: () => (count() ? `(待上传:${count()}条)` : nothing),
      button: () => '上传',
      idle: () => !count(),
      may: async () => confirm('离线数据', '上传离线数据？', { emphasis: await told() }),
      work: () => upload().finally(loadData),
    })
  return [
    section({
      title: '巡视记录',
      note: visitsNote,
      button: () => (waiting.records || waiting.channels ? '上传' : undefined),
      may: () => confirm('离线数据', '是否进入巡视记录上传页面？'),
      work: uploadXunshiData,
    }),
    uploading('随手拍', () => waiting.spots, uploadPatData),
    uploading('风险记录', () => waiting.dangers, uploadDangerData, unsavedChanges),
  ]
}

/** Visits are uploaded on a screen of their own, where the user ticks them. */
const uploadXunshiData = async () => void goto('rgMyXunshiRecord_offline')

async function uploadPatData() {
  const records = await spotRecords.all({ account: account() })
  const jobs = [
    ...(await spotVisitJobs(await visits.all(waitingSpotVisits()))),
    ...records.map(({ id }): Job => ({ id, send: run => sendSpotRecord(id, run) })),
  ]
  return uploadRun({ jobs, heading: place => `正在上传第${place}条数据，请勿退出系统...` })
}

async function uploadDangerData() {
  // some shells record problems too, in a table of their own
  const fromShell = await dsDangerRecords.all({ current: context.user.id })
  const jobs = [
    ...(await myDangers()).map(({ id }): Job => ({ id, send: run => sendProblem(id, run) })),
    ...fromShell.map(({ id }): Job => ({ id, send: run => sendDsProblem(id, run) })),
  ]
  const done = await uploadRun({ jobs, heading: () => '正在上传数据，请勿退出系统...' })
  if (done && jobs.length) showToastTop('上传成功!')
  return done
}
