import { qavdb, type Statement } from '@/core/database'
import { alert, showToastTop } from '@/core/feedback'
import { tellFailed } from '@/core/http'
import { type CheckType, latestOf } from '@/domain/measure/kinds'
import type { ListScreen } from '@/kit/list/listScreen'
import type { RowLook } from '@/kit/list/listTable'
import { forget, happened } from '@/kit/upload/outcomes'
import { type Trouble, withReasonOf } from '@/kit/upload/sending'
import { uploadList } from '@/kit/upload/uploadList'
import { type Sending, uploadRun } from '@/kit/upload/uploadRun'

/** All in which the offline list of one kind differs. `Listed` is a record of that kind on the server. */
interface LocalListTable<Row extends { id: string }, Listed = { id?: string }> {
  title: string
  /** The user's records, newest first, under the names by which the server takes them. */
  rows(): Promise<Row[]>
  failed(row: Row): boolean
  look(row: Row): Omit<RowLook, 'tone'>
  add?(): void
  /** Opens the form for the row's place, of which there is more to be measured: another phase, another clamp. */
  again?(row: Row): unknown
  gotoDetail(row: Row): void
  /** Takes all rows of a record off the phone. */
  remove(row: Row): Statement[]

  url: string
  body(rows: Row[]): object | Promise<object>
  /** Before the upload the user is not warned that failed records raise defects. */
  skipsDefectWarning?: boolean
  /** A refusal is told by a toast in place of the alert. */
  toastsRefusal?: boolean
  /** When the answer to an upload got lost, its records are looked for in the server's list of this kind. */
  kind: CheckType
  /** Whether a record of that list is this row. Without this function, the two are compared by their ids. */
  isListed?(row: Row, listed: Listed): boolean
}

const title = '数据上传'
const defectWarning = '包含不合格数据，上传后将会自动生成对应的缺陷记录，确定进行上传吗？'
const idsOf = (rows: { id: string }[]) => rows.map(row => row.id)

/** The measurements of one kind that wait on the phone. Those that the user ticks are uploaded in one request. */
export function localList<Row extends { id: string }, Listed = { id?: string }>(table: LocalListTable<Row, Listed>) {
  const deleteRecords = (rows: Row[]) => qavdb.transaction(rows.flatMap(table.remove))
  /** The ids of the rows that were ticked by "全选": the server wants to know them. */
  const tickedByAll = new Set<string>()
  const dangerColor = (row: Row) => (table.failed(row) ? '#FF0000' : '#FFCC00')
  const asSent = (row: Row) => ({
    ...row,
    dangerColor: dangerColor(row),
    ...(tickedByAll.has(row.id) && { selected: true }),
  })

  const tellCut = (failure: unknown) => tellFailed(failure, () => alert(title, '网络异常，请稍后尝试重新上传'))
  function tellTrouble(trouble: Trouble, failure: unknown) {
    if (trouble === 'refused' && table.toastsRefusal) showToastTop(withReasonOf('上传异常', failure))
    else if (trouble === 'refused') void alert(title, withReasonOf('上传失败，请联系管理员处理！', failure))
    else if (trouble !== 'cancelled') tellCut(failure)
    return 'stop' as const
  }

  const hasSameId = (row: Row, listed: Listed) => (listed as { id?: string }).id === row.id
  /**
   * The rows that are still to be sent. Those that an earlier upload has delivered, though its answer got lost, are
   * taken off the phone.
   */
  async function notDelivered(chosen: Row[], run: Sending) {
    const inDoubt: Row[] = []
    for (const row of chosen) if (await happened(row.id, 'unanswered')) inDoubt.push(row)
    run.signal.throwIfAborted()
    if (!inDoubt.length) return chosen
    const listed: Listed[] = []
    const isListed = table.isListed ?? hasSameId
    const hasArrived = (row: Row) => listed.some(one => isListed(row, one))
    await run.lookedUp(async () => {
      // the list goes by the time of the measurement: the whole line's groups may have made more than a page since
      for (let pageNo = 1; pageNo <= 5; pageNo++) {
        const page = await latestOf<Listed>(table.kind, { pageNo, quiet: true })
        if ('refused' in page) return
        listed.push(...page.rows)
        if (!page.more || inDoubt.every(hasArrived)) return
      }
    })
    const delivered = inDoubt.filter(hasArrived)
    if (delivered.length) {
      await deleteRecords(delivered)
      forget(idsOf(delivered), ['unanswered', 'notTaken'])
    }
    return chosen.filter(row => !delivered.includes(row))
  }
  async function send(chosen: Row[], run: Sending) {
    const rows = await notDelivered(chosen, run).catch(failure => {
      tellCut(failure)
      throw failure
    })
    if (!rows.length) return true
    // the upload is known by its first row, and carries the others
    const [id, ...carries] = idsOf(rows)
    const json = await table.body(rows.map(asSent))
    return run.post({
      id,
      carries,
      request: { method: 'post', url: table.url, json, timeout: 50_000, quiet: true },
      accepted: ({ res }) => String(res) === '1',
      // `notDelivered` has looked for each row already
      lookUp: async () => false,
      strikeOff: () => deleteRecords(rows),
      failed: tellTrouble,
    })
  }
  async function upload(chosen: Row[]) {
    const jobs = [{ id: chosen[0].id, send: (run: Sending) => send(chosen, run) }]
    const done = await uploadRun({ jobs, heading: () => '上传中...' })
    if (done) showToastTop('上传成功')
    return done
  }
  async function deleteAction(row: Row) {
    await deleteRecords([row])
    showToastTop('删除成功')
    return true
  }

  const screen: ListScreen<Row> = uploadList<Row>({
    title: table.title,
    pages: table.rows,
    renewsOnReturn: true,
    empty: '本机没有待上传的测量记录',
    key: row => row.id,
    row: row => ({ ...table.look(row), tone: table.failed(row) ? 'bad' : 'good', edge: dangerColor(row) }),
    open: table.gotoDetail,
    actions: row => [
      table.again && { label: '同档再测', run: () => table.again!(row) },
      {
        label: '删除',
        look: 'danger',
        confirm: ['删除', '确定要删除吗？'],
        run: () => deleteAction(row),
        after: 'reload',
      },
    ],
    corner: () => table.add && { label: '新增', run: table.add },
    ticks: {
      // a tap on "全选" comes without a row
      tapped(row) {
        if (row) tickedByAll.delete(row.id)
        else for (const { id } of screen.ticks!.chosen) tickedByAll.add(id)
      },
    },
    noneTicked: '请选择需要上传的记录？',
    question: chosen => !table.skipsDefectWarning && chosen.some(table.failed) && defectWarning,
    upload,
  })
  return screen
}
