/*
 * Keeps the library of problems that detections have raised, and answers its filing, listing and
 * ignoring. The list belongs to a world and starts from the failed ones among its first
 * detections; later ones are filed by request. A problem holds just the id of its detection, so
 * tower, line and day are joined in at each listing. The detection answers ask `inLibrary` after a
 * save, and `becameDefect` moves a problem on once a defect exists.
 */
import { type Answers, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { detections, firstDetections, inDays, kindNames } from './store'

addMenus('检测管理', 1040, ['问题库', 'olvuDetectionRroblemList'])

/** "01" waits, "02" has become a defect, "03" is ignored. */
export const problems = part(world =>
  firstDetections(world)
    .filter(detection => detection.failed)
    .map(({ id, code }, at) => ({
      id: `wt-${id}`,
      detectionId: id,
      xmCode: code as string,
      state: ['01', '01', '02', '01', '03'][at % 5],
    })),
)
/** What a save says of its record: "1" when the problem library has it already, so that it is not offered again. */
export const inLibrary = (world: World, id: string) =>
  problems(world).some(problem => problem.detectionId === id) ? '1' : '0'
/** Marks a problem as reported: a defect has come with its id. */
export function becameDefect(world: World, id?: string) {
  const problem = problems(world).find(one => one.id === id)
  if (problem) problem.state = '02'
}

export const answers: Answers = {
  'POST /olvuDetectionRroblem/save'(_, world, { json }) {
    const { detectionId, state, xmCode } = json ?? {}
    // `kindNames` is also filled by the standard kinds as they load, so their codes are known here
    // once that has happened.
    if (!detectionId || !state || !(xmCode in kindNames)) return no('参数不完整')
    if (!detections(world).some(({ id }) => id === detectionId)) return no('检测记录不存在')
    const known = problems(world).find(problem => problem.detectionId === detectionId)
    // One problem for each detection: filing again answers the first one's id and leaves its state
    // as it was.
    if (known) return yes(known.id)
    problems(world).unshift({ id: world.newId(), detectionId, xmCode, state })
    return yes(problems(world)[0].id)
  },
  'POST /olvuDetectionRroblem/listForOlvuDetectionRroblem'(asked, world) {
    const rows = problems(world).flatMap(problem => {
      const detection = detections(world).find(one => one.id === problem.detectionId)
      // A problem outlives its detection in the list but is not shown once that is gone.
      if (!detection) return []
      const { id: towerId, towerNo, lineName } = world.tower(detection.towerId)!
      return { ...problem, towerId, towerNo, lineName, jcxmName: kindNames[detection.code], surveydate: detection.day }
    })
    // towerNo comes in the form of `escape`, such as "%u5854", on which decodeURI would throw; the
    // two names are in the form of encodeURI.
    const found = rows.filter(
      row =>
        (!asked.state || row.state === asked.state) &&
        row.lineName.includes(decodeURI(asked.lineName ?? '')) &&
        row.jcxmName.includes(decodeURI(asked.jcxmName ?? '')) &&
        row.towerNo.includes(unescape(asked.towerNo ?? '')) &&
        inDays(row.surveydate, asked.beginSurveydate, asked.endSurveydate),
    )
    // Sorted before the page is cut, newest day first.
    found.sort((a, b) => b.surveydate.localeCompare(a.surveydate))
    return page(found, asked.pageNo, asked.pageSize)
  },
  'GET /olvuDetectionRroblem/hlProblem'({ id }, world) {
    const problem = problems(world).find(one => one.id === id)
    // Just a waiting problem can be ignored; an unknown id gets the same reply as a handled one.
    if (problem?.state !== '01') return { t: '该问题已处理' }
    problem.state = '03'
    return { t: '忽略成功' }
  },
}
