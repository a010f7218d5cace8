/*
 * Serves construction documents and their reviews from a list kept per world. A client goes from
 * the lines that have documents of a kind to one line's documents, then to a single document and
 * its records. A review changes the kept document in place. Its reviewer decides whose to-do list
 * shows it, so naming another reviewer passes it on and clearing the member ends the review.
 */
import type { DocumentInfo, DocumentRecord } from '@/modules/uavorders/documents/requests'
import { type Answers, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { dict, extendWorld, labelOf, part, type World } from '../world'
import { toDos } from './toDos'

addMenus('无人机作业', 930, ['施工方案查阅', 'wjcyxjxl1'], ['施工图纸查阅', 'wjcyxjxl2'])
extendWorld(({ dictionaries }) => {
  dictionaries.WJ_SHJG = dict('1:通过', '2:不通过')
})

interface KeptDocument extends DocumentInfo {
  id: string
  lineId: string
  sjlx: string
  /** "2" is the first review and "5" the last; without a reviewer it is decided. */
  status: string
  reviewer?: string
  records: DocumentRecord[]
}
/**
 * The ids, new-line-1 to new-line-3, match nothing in world.lines, so these lines have to be
 * looked up here.
 */
const newLines = ['220kV泉北线', '110kV东湖线', '500kV泰泉II线'].map((linename, at) => ({
  id: `new-line-${at + 1}`,
  linename,
}))

/**
 * Ids run from document-1 to document-3 for sjlx 1 and on to document-6 for sjlx 2. With sjlx 1
 * the first document waits at status 2 and the second at 5; the third reads past the end of the
 * two reviewers, gets undefined and so counts as decided.
 */
export const documents = part((): KeptDocument[] =>
  ['1', '2'].flatMap(sjlx =>
    newLines.map(({ id: lineId, linename }, at) => ({
      id: `document-${sjlx === '1' ? at + 1 : at + 4}`,
      lineId,
      linename,
      sjlx,
      fileName: `${linename}${sjlx === '1' ? '架线施工方案' : '基础施工图'}.pdf`,
      filePath: '/file/基础施工图.pdf',
      createName: '吴军',
      createDate: now(),
      status: at ? '5' : '2',
      reviewer: sjlx === '1' ? ['u-sunhao', 'u-liuyang'][at] : undefined,
      ...(at === 1 && { nextUserId: 'u-wujun,u-zhouqiang', nextUserName: '吴军,周强' }),
      records: [
        { czlx: '方案签名', userName: '吴军', createDate: now() },
        ...(at ? [{ czlx: '方案审核', userName: '孙浩', result: '通过', createDate: now() }] : []),
      ],
    })),
  ),
)
const documentOf = (world: World, id: string) => documents(world).find(document => document.id === id)
/**
 * The records have a request of their own, and the reviewer stays on the server.
 */
const asInfo = ({ records: _, reviewer: _r, ...info }: KeptDocument) => info

toDos.wjList = (world, me) =>
  documents(world)
    .filter(document => document.reviewer === me.id)
    .map(({ id, status, fileName, createName, createDate }) => ({
      id,
      status,
      title: fileName,
      createName,
      createDate,
    }))

export const answers: Answers = {
  'GET /Wjcy/findxjxlList'({ sjlx, linename = '', pageNo, pageSize }, world) {
    const having = newLines.filter(({ id }) =>
      documents(world).some(document => document.lineId === id && document.sjlx === sjlx),
    )
    return page(
      having.filter(line => line.linename.includes(decodeURI(linename))),
      pageNo,
      pageSize,
      '1',
    )
  },
  'GET /Wjcy/findwjlist': ({ lineId, sjlx }, world) => ({
    t: documents(world)
      .filter(document => document.lineId === lineId && document.sjlx === sjlx)
      .map(asInfo),
  }),
  'GET /Wjcy/findwjlistbyid'({ id }, world) {
    const found = documentOf(world, id)
    return { t: found && asInfo(found) }
  },
  'GET /Wjcy/findssjlList': ({ id }, world) => ({ t: documentOf(world, id)?.records }),
  'GET /Wjcy/findssrlist': ({ id }, world) => ({
    t: documentOf(world, id) && [{ appssrid: 'u-liuyang', appssrname: '刘洋' }],
  }),
  'POST /Wjcy/getSysList'({ userName = '', pageNo, pageSize }, world) {
    const found = world.people.filter(({ empName }) => empName.includes(decodeURI(userName)))
    return page(
      found.map(({ id, empName }) => ({ id, name: empName })),
      pageNo,
      pageSize,
      '1',
    )
  },
  'POST /Wjcy/savewjsh'({ id, result, appssrid, teamMember }, world, { user }) {
    const found = documentOf(world, id)
    // A decision replaces or clears the reviewer, so the same review sent twice is refused, unless
    // the sender was named as the next reviewer.
    if (!found || found.reviewer !== user!.id) return no('审核失败：该文件不在您的待办中')
    // A pass at status 2 goes on and must name the next reviewer in appssrid. A pass at 5, or any
    // other result, ends the review and needs none.
    const goesOn = result === '1' && found.status !== '5'
    if (!result || (goesOn && !appssrid)) return no('审核失败：内容不完整')
    const verdict = labelOf(world, 'WJ_SHJG', result)
    found.records.push({ czlx: '方案审核', userName: user!.empName, result: verdict, createDate: now() })
    const names = teamMember.split(',').map(one => world.person(one)?.empName)
    // Status becomes 5 either way; the reviewer alone tells a last review that still waits from a
    // decided document.
    Object.assign(found, { status: '5', reviewer: goesOn ? appssrid : undefined })
    Object.assign(found, { nextUserId: teamMember, nextUserName: names.join() })
    return yes(undefined, '1')
  },
}
