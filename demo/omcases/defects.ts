import { type Answers, type Handler, no, page, replacing, yes } from '../answers'
import { becameDefect } from '../detection/problems'
import { addMenus } from '../menus'
import { type Danger, dangers, recordFiles } from '../risk/dangers'
import { plain } from '../risk/risk'
import { matches } from '../risk/riskReview'
import { find } from '../risk/riskWorkflow'
import type { World } from '../world'
import { hazardSteps, omAdvance, omClose, omShown, omSteps, omWaitsFor, runOf } from './defectWorkflow'

addMenus('运检业务', 800, ['缺陷上报', 'defectsReportYJ'])
addMenus('运检审核', 800, ['缺陷管理', 'recordShenHeYJ'])
addMenus('运检旧版', 840, ['旧版运检审核', 'defectsShenHeYJ'])

type Asked = Record<string, string | undefined>
/**
 * A missing text counts as empty. The wanted text is decoded here, so pass it as it came in the
 * request.
 */
const holds = (text: string | undefined, wanted?: string) => (text ?? '').includes(plain(wanted))
/**
 * Without a type, records of type "0" are left out; they appear only when asked for by that type.
 */
const ofType = (world: World, type?: string) =>
  dangers(world).filter(danger => (type ? danger.dangerRecordType === type : danger.dangerRecordType !== '0'))
/** The records that meet the conditions, at their steps of this edition. */
const found = (world: World, rows: Danger[], asked: Asked) =>
  rows.map(row => omShown(world, row)).filter(one => matches(world, one, asked))

/** `tabs` are the codes of what waits for the user, of all, and of what is still open. */
const toDoList =
  (type: string, tab: string, tabs: string[]): Handler =>
  (asked, world, { user }) => {
    const all = ofType(world, type)
    const open = all.filter(one => runOf(world, one).step !== 'ybh')
    // The three lists stand in the order of `tabs`. With tabs 7, 6, 4, the code "6" has index 1
    // and selects all; an unknown code has index -1, which selects nothing and is refused.
    const selected = [all.filter(one => omWaitsFor(world, one, user!)), all, open][tabs.indexOf(asked[tab])]
    if (!selected) return no('查询失败')
    // Any filled-in `isSoonDeal` keeps just the records marked "1", a mark that `omAdvance` stores
    // on the record.
    const rows = found(world, selected, asked).filter(
      one =>
        holds(one.sblxstr, asked.sblxstr) &&
        holds(one.fxbxstr, asked.fxbxstr) &&
        (!asked.isSoonDeal || Reflect.get(one, 'isSoonDeal') === '1'),
    )
    // `nextId` is set after all filtering, so it leads to the next record of the list as shown,
    // and is 0 on the last.
    return yes(
      rows.map((row, at) => ({ ...row, nextId: rows[at + 1]?.id ?? 0 })),
      '1',
    )
  }

/** The older screens know the acceptances by other names, and find the step in an address. */
function olderShown(world: World, danger: Danger) {
  const record = omShown(world, danger)
  const { step, flows } = runOf(world, danger)
  // Only the address gets the older name. At `jsyxq` it says `roleType=jsyxqsh`, while
  // `taskDefinitionKey` keeps the step that `omSteps` knows.
  const roleType = { jsyxq: 'jsyxqsh', sjkxq: 'sjkxqsh' }[step] ?? step
  return {
    ...record,
    task: { ...record.task, formKey: `defects,/defects/review?roleType=${roleType},1` },
    flowList: flows,
  }
}
const shownBy =
  (show: typeof omShown): Handler =>
  ({ id }, world) => {
    const danger = find(world, id)
    // An unknown id is not refused: the answer simply has an undefined `t`.
    return { t: danger && show(world, danger) }
  }
const update =
  (show: typeof omShown, branch = (_step: string, flag: string) => flag): Handler =>
  (params, world, { user }) => {
    const danger = find(world, params.id)
    // The branch is worked out from the step before the move. On the older screens "2" at `jsysh`
    // becomes "3" and leads to `qxqr`, whereas at `sjksh` it stays "2" and leads back to `jsysh`.
    // A missing flag becomes the empty branch in `omAdvance`, which steps without a decision use.
    const flag = danger && branch(runOf(world, danger).step, params.flag)
    if (!danger || !omAdvance(world, danger, user!, { ...params, flag: flag! })) return no('该记录已被处理，请刷新列表')
    return yes(show(world, danger))
  }
/** The older screens only pass or reject, where the technician's steps have more branches. */
const olderBranch = (step: string, flag: string) => (['jsysh', 'jsyxq'].includes(step) && flag === '2' ? '3' : flag)

/** The lists that both editions ask for name the steps of the one that asks. */
const withOmSteps = replacing((_params, world, { om }, replaced) => {
  const answer = replaced() as { t: Danger[] }
  // The steps are read from the record found by id, and their members replace those of the row.
  // Rows of type "0" have no step here and pass unchanged.
  const named = (row: Danger) =>
    row.dangerRecordType === '0' ? row : { ...row, ...omShown(world, find(world, row.id)!) }
  return om ? { ...answer, t: answer.t.map(named) } : answer
})

/** The defects of the O&M edition: their lists, and the reviews of both workflows. */
export const answers: Answers = {
  'POST /recordYJ/insertDangerous': replacing((params, world, _call, replaced) => {
    if (['sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx', 'dangerCheckType'].some(name => !params[name])) return no('保存失败')
    const answer = replaced()
    // The source problem is marked only once the record can be found, so a failed insertion leaves
    // it as it was.
    if (find(world, params.id)) becameDefect(world, params.problemId)
    return answer
  }),
  'POST /olvuScribblings/insertFileMsgByssjId2': ({ imgUrls, opId }, world) => {
    if (!imgUrls || !opId) return no('参数不完整')
    // The paths are separated by "|": "a.jpg|b.jpg" makes two file records under the same `opId`.
    const imageList = imgUrls.split('|').map(filepath => ({ id: world.newId(), opid: opId, kind: 'fxsb', filepath }))
    recordFiles(world).push(...imageList)
    return yes({ imageList })
  },

  'GET /recordYJ/defectsTodoList': toDoList('2', 'type', ['0', '1', '2']),
  'GET /defects/defectsTodoList': toDoList('1', 'doListType', ['7', '6', '4']),
  'GET /defects/findDangerStatue': ({ dangerRecordType }) => {
    // `ybh` ends both workflows but is listed among the hazard steps, so without its own test the
    // defects would lose it. Type "1" gives the five hazard steps, any other type the seven defect
    // steps and `ybh`.
    const keys = Object.keys(omSteps).filter(
      key => key === 'ybh' || hazardSteps.includes(key) === (dangerRecordType === '1'),
    )
    return yes(
      keys.map(value => ({ value, label: omSteps[value][0] })),
      '1',
    )
  },
  'POST /recordYJ/findDangerRecordPage': (asked, world) => {
    const { officeId, dangerRange, lineId: recordLine, towerId: recordTower, startDate, endDate } = asked
    // The request's names are translated into those `matches` reads. The step's name exists only
    // on the shown record, so it is filtered afterwards.
    const conditions = { officeId, dangerRange, recordLine, recordTower, firstDateStr: startDate, endDateStr: endDate }
    const rows = found(world, ofType(world, asked.type), conditions).filter(
      one => holds(one.task.name, asked.actName) && holds(one.recordRemarks, asked.recordRemarks),
    )
    return page(rows, asked.pageNo, asked.pageSize)
  },
  'GET /recordYJ/historyDangerList': withOmSteps,
  'GET /user/recordListForAll': withOmSteps,
  'GET /danger/myDefectsList': withOmSteps,
  'POST /backLog/getDaiBanShuLiang': replacing((_params, world, { user, om }, replaced) => {
    const answer = replaced() as { t: object }
    // Kept as a function so that the records are counted only for the edition that shows the
    // number.
    const recordNum = () => ofType(world, '2').filter(one => omWaitsFor(world, one, user!)).length
    return om ? { ...answer, t: { ...answer.t, recordNum: recordNum() } } : answer
  }),
  // this edition has nothing handled on site
  'GET /user/getDictByType': replacing(({ type }, world, { om }, replaced) =>
    om && type === 'RECORD_TYPE_SH' ? yes(world.dictionaries[type].slice(0, 2)) : replaced(),
  ),

  'GET /recordYJ/getDangerDetail': shownBy(omShown),
  'GET /defects/getDangerDetail': shownBy(olderShown),
  'GET /recordYJ/findFlowList': ({ id }, world) => {
    const danger = find(world, id)
    // `toReversed` copies, giving the newest first while the stored flows stay oldest first, as
    // `runOf` promises.
    return yes(danger ? runOf(world, danger).flows.toReversed() : [])
  },
  'GET /recordYJ/updateDangerRecord': update(omShown),
  'GET /defects/updateDangerRecord': update(olderShown, olderBranch),
  'GET /defects/deleteDanger': ({ id }, world) => {
    const danger = find(world, id)
    if (!danger) return no('删除失败，没有找到该记录')
    omClose(world, danger)
    // `indexOf` compares by identity, so `find` has to return the very object in the list. The
    // record is closed before it is taken out.
    dangers(world).splice(dangers(world).indexOf(danger), 1)
    return yes(undefined, '1')
  },
}
