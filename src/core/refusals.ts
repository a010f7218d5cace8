import { alert, showToastTop } from './feedback'
import { http, ok, type Request, RequestFailed, tellFailure } from './http'

/**
 * What the servers answer to a request that they have carried out: the member that says so, its value, and the families
 * of requests (the first part of their paths). A request known to answer otherwise is judged by its own value, with `ok`.
 * The families that are missing here answer either status, or none.
 */
const outcomes = [
  {
    member: 'status',
    done: '1',
    families: `acceptancePlan across appTowerModify backLogNew boltRate deptPatrolTJ detectionJcky facheLineApp
      faultPatrol findSysPushMoudlesList findSysPushSendRefList fixedWing im kaoqin logout offline offLineJsjdDay
      offLineTaskDay olvuDetectionJcky olvuHiddenDangerYJ olvuJobRec olvuTimeSpan olvuTubeLine patrolRecord security
      towerParts uavPlanWorkTicketwh updateSysPushSendRefStatus video Wjcy woderenwu xunjian autoflight`,
  },
  {
    member: 'status',
    done: '0',
    families: `autoFlight baseChange common dsjBileiqi dsjDaoxian dsjGroundLine dsjHardware dsjInsulator dsjLineAssesso
      dsjOnlineMonitor dsjTj dsjTzApply flowSign jxgl Location map MeterialCKrecord modifyPassword olvuApplyApp
      olvuDetectionCjgc olvuDetectionDtjc olvuDetectionKwjc olvuDetectionLzjc olvuDetectionRroblem olvuDetectionWarn
      olvuDetectionYmjc olvuDetectionZsxjc olvuDetectionZxjc olvuScribblings Project taiZhang towerTaiZhang uav User`,
  },
  { member: 'res', done: 'Y', families: `task` },
  { member: 'RT_F', done: '0', families: `overhaul` },
].map(row => ({ ...row, families: row.families.split(/\s+/) }))

const memberOf = (answer: unknown, name: string) =>
  typeof answer === 'object' && answer ? (answer as Record<string, unknown>)[name] : undefined

/**
 * The members in which servers say how it went. All others may belong to the record itself, in which a remark such as
 * "上次检测失败" refuses nothing.
 */
const verdicts = ['flag', 'msg', 'message', 'resultInfo', 'result', 'res', 'status', 't', 'DTS']
/** The words in which an answer reports a failure. "处理成功3条，失败0条" reports none. */
function failureIn(answer: unknown) {
  const texts = typeof answer === 'object' ? verdicts.map(name => memberOf(answer, name)) : [answer]
  return texts.find((text): text is string => {
    // the path of a stored file may hold any word
    if (typeof text !== 'string' || /^[\w:.-]*\/\S*$/.test(text)) return false
    return /失败|错误|error|fail/i.test(text.replace(/失败[数:：\s]*0(?!\d)/g, ''))
  })
}

/** Whether a text reports a success: "未提交成功" and "审核成功后才能提交" do not. */
export const reportsSuccess = (text: string) => /成功/.test(text) && !/[未没不才]/.test(text)

/** Words for the user, and not a code. */
export const isChinese = (text: unknown): text is string => typeof text === 'string' && /\p{Script=Han}/u.test(text)
/** What a refusal says to the user; `flag` also carries codes ("1", "deleteFalse"), which say nothing to him. */
export function refusalText(answer: unknown) {
  const texts = ['flag', 'msg', 'message', 't', 'DTS'].map(name => memberOf(answer, name))
  return [...texts, answer].find(isChinese) ?? failureIn(answer) ?? ''
}
/** The same where the text must not be empty. */
export const refusalOr = (answer: unknown, usual = '操作未完成，请重试!') => refusalText(answer) || usual
/** What a screen says of a refusal, and below it the server's reason. */
export function withReason(text: string, answer: unknown) {
  const reason = refusalText(answer)
  return isChinese(reason) && !text.includes(reason) ? `${text}\n${reason}` : text
}

/** Something that a server is to store. */
export interface Stored extends Request {
  /** The status of success where it is not that of the request's family. */
  success?: string
  /** What the screen itself says of a refusal. */
  refused?: string
}
type Asked = Omit<Stored, 'method'>

/** What has become of what was sent to `url`. */
export function outcomeOf(answer: unknown, url = ''): 'done' | 'refused' | 'unclear' {
  // some requests answer a bare "Y" or "N"
  if (failureIn(answer) || /^n$/i.test(String(answer))) return 'refused'
  const family = url.split(/[/?]/)[1]
  const known = outcomes.find(({ families }) => families.includes(family))
  const outcome = known && String(memberOf(answer, known.member) ?? '')
  if (outcome) return outcome === known.done ? 'done' : 'refused'
  const status = String(memberOf(answer, 'status') ?? '')
  if (['', '0', '1'].includes(status)) return 'done'
  const words = refusalText(answer)
  if (!words) return 'unclear'
  return reportsSuccess(words) ? 'done' : 'refused'
}

/**
 * Why the server has not stored what was sent to it, in words for the user; nothing where it has. An answer that says
 * neither throws, like one that got lost: the record has to be looked up.
 */
export function refusalOf(answer: unknown, { url, quiet, success, refused }: Asked): string | undefined {
  const byStatus = success !== undefined && (ok(answer, success) ? 'done' : 'refused')
  const outcome = byStatus || outcomeOf(answer, url)
  if (outcome === 'refused') return refused ? withReason(refused, answer) : refusalOr(answer)
  if (outcome === 'done') return undefined
  if (!quiet) tellFailure(200)
  throw new RequestFailed(url, 200, JSON.stringify(answer))
}
/** `text` is all that there is to say; `reason` the server's words alone, which may be none. */
type Say = (text: string, reason: string) => unknown
/** Whether the server has stored what was sent to it; if not, the user reads why. */
export function isTaken(answer: unknown, request: Asked, say: Say = text => showToastTop(text)) {
  const refusal = refusalOf(answer, request)
  if (refusal) void say(refusal, refusalText(answer))
  return !refusal
}
/**
 * Sends what is to be stored. True when the server has taken it; if not, the user reads why.
 *
 *     send: () => store({ method: 'post', url, params: record() })
 */
export const store = async (request: Stored, say?: Say) => isTaken(await http(request), request, say)

/** For `store`: a refusal that has to be read before the user goes on. */
export const alertRefusal: Say = text => alert('提示', text)

/**
 * The words in which an answer refuses, if it does: for answers that are only read, so that a refusal does not pass for
 * "none". Without words it may well mean "none", and so do words such as "暂无数据".
 */
export function refusedInWords(answer: unknown, request?: { url: string }): string | undefined {
  const words = outcomeOf(answer, request?.url) === 'refused' ? refusalText(answer) : ''
  return words.startsWith('暂无') || reportsSuccess(words) ? undefined : words || undefined
}
