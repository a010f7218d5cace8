import { ref } from 'vue'
import { account, context, isProvincial } from '@/core/context'
import { alert, confirm, showToastTop } from '@/core/feedback'
import { setting } from '@/core/locals'
import { downloadPartLibrary } from '@/domain/acceptance/localLibrary'
import { baseDataCount, downloadBaseData } from '@/domain/baseData/baseData'
import { downloadRiskLibrary } from '../downloads/riskLibrary'
import { partTypes } from '@/domain/local/acceptance'
import { faultOrders, linesWithoutTowers } from '@/domain/local/faults'
import { haveLibrary } from '@/domain/local/riskLibrary'
import { towerGroups } from '@/domain/local/towerGroups'
import { type Download, downloading, DownloadRefused } from '@/kit/download/download'
import { downloadDroneParameters, downloadFaults, downloadTowerGroups } from '../downloads/requests'
import { uploadSections } from '../uploads/sections'
import { section, type SectionRules } from './section'

/** The data centre: here offline records are uploaded, and the data for the offline screens is downloaded. */
export function offLineCtrl() {
  const downloads = [
    dataSection('同塔数据', '同塔多回线路的对应关系', () => towerGroups.count(), { work: gotoTtshData }),
    dataSection('基础数据', '字典、签到配置、拍照部位和风险库', otherDataCount, { work: gotoOtherData }),
    dataSection('无人机参数', '离线飞行所需的参数', async () => Number(haveDroneParameters()), {
      may: () => confirm('提示', haveDroneParameters() ? '确认重新下载数据吗?' : '确认下载数据吗?'),
      work: gotoUavSet,
    }),
    dataSection('故障巡视单', '故障登记和派给我的巡视单', () => faultOrders.count({ account: account() }), {
      may: noFaultWorkWaits,
      work: gotoFaultSet,
    }),
    dataSection('验收缺陷库', '新线路验收缺陷的部件、部位和类别', () => partTypes.count({ user_id: context.user.id }), {
      work: () => downloading(downloadPartLibrary),
    }),
  ]
  return { uploads: uploadSections(), downloads }
}

/** A section that downloads something. `count` returns how much of it is on the phone already. */
function dataSection(
  title: string,
  about: string,
  count: () => Promise<number>,
  { work, may }: Pick<SectionRules, 'work' | 'may'>,
) {
  const isOnPhone = ref(false)
  async function look() {
    isOnPhone.value = (await count()) > 0
  }
  void look()
  return section({
    title,
    note: () => (isOnPhone.value ? `已下载 · ${about}` : about),
    button: () => (isOnPhone.value ? '重新下载' : '下载'),
    idle: () => isOnPhone.value,
    may,
    work: () => work().finally(look),
  })
}

// Despite their names, the functions that begin with `goto` open no screen: each downloads its data.

const gotoTtshData = () => downloading(downloadTowerGroups)
async function gotoFaultSet() {
  const done = await downloading(downloadFaults)
  // those of the user's own group may be on their way since his login
  const lines = done && context.towerOfflineFlag !== false ? await linesWithoutTowers() : []
  // out there it would be too late
  const text = `${lines.join('、')}的杆塔尚未下载，没有信号时无法选择排查区段，也就无法提交。请先在“杆塔下载”中下载。`
  if (lines.length) void alert('故障巡视单', text)
  return done
}

const otherDataCount = async () => (isProvincial() || (await haveLibrary()) ? baseDataCount() : 0)
async function gotoOtherData() {
  if (!(await downloading(downloadBaseData))) return false
  // a province's phones only fly offline, and report nothing
  return isProvincial() || downloadLibrary()
}
/** Downloads the risk library. A refusal is told, but all still counts as done, because the base data has come. */
async function downloadLibrary() {
  let refusal = ''
  async function download(run: Download) {
    try {
      await downloadRiskLibrary(run)
    } catch (failure) {
      if (!(failure instanceof DownloadRefused)) throw failure
      refusal = failure.message
    }
  }
  const done = await downloading(download, '正在下载风险库，请耐心等待...')
  if (refusal) void alert('风险库', `基础数据已下载，风险库未更新：${refusal}`)
  return done
}

const haveDroneParameters = () => !!setting('machineParams_uav')
async function gotoUavSet() {
  const done = await downloading(downloadDroneParameters)
  if (done) showToastTop('下载成功')
  return done
}

async function noFaultWorkWaits() {
  // "3": submitted, but not uploaded yet
  const waiting = await faultOrders.count({ account: account(), status: '3' })
  if (waiting) void alert('提示', `还有${waiting}条故障巡视记录未上传，请先上传后再下载!`)
  return !waiting
}
