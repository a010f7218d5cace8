import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import { type AssumedDocument, type AssumedNewLine, filesOfLine } from './assumed'
import { newLinesPage, openDocument } from './requests'

const nameOf = (line: AssumedNewLine) => line.linename ?? line.lineName

/** The new lines that have documents of one kind. */
export const wjcyxjxlCtrl = ({ type }: { type: string }) =>
  listScreen<AssumedNewLine>({
    title: '新线路资料',
    search: { placeholder: '请输入线路名称', onEnter: true },
    pages: ({ pageNo, text }) => newLinesPage(pageNo, type, text),
    row: line => ({ title: nameOf(line), right: spokenTime(line.createDate) }),
    open: item => goto('wjlist', { item, type }),
  })

export const wjlistCtrl = ({ item, type }: { item: AssumedNewLine; type: string }) =>
  listScreen<AssumedDocument>({
    title: nameOf(item) ?? '文件列表',
    pages: () => filesOfLine(item, type),
    row: file => ({ title: file.fileName, lines: [[file.createName, spokenTime(file.createDate)].join(' ').trim()] }),
    open: openDocument,
  })
