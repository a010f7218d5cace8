import type { StandardKind, StandardRecord } from './records'

const words: Record<string, string> = { '01': '合格', '02': '不合格' }
/** For the kinds whose result is `ifhg`. */
export const passOrFail = {
  failed: record => record.ifhg === '02',
  result: record => record.ifhgStr || words[record.ifhg ?? ''],
} satisfies Partial<StandardKind>

/** A walk along the line passes while none of its four parts is known to have an anomaly. */
export function walkResult({ jyzIsnomal, jjIsnomal, ddxIsnomal, qtIsnomal }: StandardRecord) {
  const ifhg = [jyzIsnomal, jjIsnomal, ddxIsnomal, qtIsnomal].includes('01') ? '02' : '01'
  return { ifhg, ifhgStr: words[ifhg] }
}

/** What is to become of an insulator of that hydrophobicity class; the user may still say otherwise. */
export function runSuggestion(result?: string) {
  if (result === '06' || result === '07') return { yxjy: '03', yxjyStr: '退出运行' }
  return result === '05' ? { yxjy: '02', yxjyStr: '继续运行、须跟踪检测' } : { yxjy: '01', yxjyStr: '继续运行' }
}
