import { context } from '@/core/context'
import { componentText } from '@/core/decodedTwice'
import { ddShare } from '@/core/downloads'
import { choose, showToastTop } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { towerTitle } from '@/domain/towers/records'

interface PatrolShare {
  lineName: string
  towerNo: string
  deptName: string
  userName: string
  scsj: string
  filepath?: string
  url?: string
  fileremarkname: string
  inJdGps: string
  inWdGps: string
}
/** Offers to share one patrol of a tower as a link card. */
export async function ddShare_xunshi(opid?: string) {
  if ((await choose('分享', [{ text: '钉钉' }])) === undefined) return
  if (!opid) return showToastTop('请先签到再分享本次巡视哦...')
  const patrol = await httpBare<Partial<PatrolShare>>({
    method: 'get',
    url: '/xunshi/getShareInfoFromServer',
    params: { opid },
  })
  // a refusal arrives as a record too, without these members
  if (!patrol.lineName && !patrol.url) return showToastTop('分享失败，请联系管理员')
  const picture = patrol.filepath ? context.serverStaticUrl + patrol.filepath : ''
  const values = {
    lineName: patrol.lineName,
    towerNo: patrol.towerNo,
    opusername: patrol.userName,
    deptName: patrol.deptName,
    inXxdz: patrol.fileremarkname,
    intimeStr: patrol.scsj,
    xunshiImg: picture,
    inJdGps: patrol.inJdGps,
    inWdGps: patrol.inWdGps,
  }
  const query = Object.entries(values).map(([name, value]) => `&${name}=${componentText(value)}`)
  await ddShare(
    patrol.url ? context.serverUrl + patrol.url + query.join('') : '',
    `巡视-${towerTitle(patrol)}`,
    `${patrol.deptName ?? ''}:${patrol.userName ?? ''}\n时间:${(patrol.scsj ?? '').slice(0, 16)}`,
    picture,
  )
}
