import { type Dictionary, dictItems } from '@/kit/form'
import { orLastFound, orOnPhone } from '@/kit/load'

/**
 * A dictionary whose name is a guess. On a server that has none of that name the work goes on with these choices, which
 * are saved in words: a guessed code might mean the other side there. They are still there when the signal has gone. As
 * a server that refuses may only be busy, it is asked again each time.
 */
function orInWords(type: string, ...words: string[]): Dictionary {
  const inWords = words.map(word => ({ value: word, label: word }))
  async function ask() {
    const items = await dictItems(type)
    return items?.length ? items : inWords
  }
  return () =>
    orOnPhone(
      () => orLastFound(type, ask),
      async () => inWords,
    )
}

/** The dictionaries that say where on a tower a spot lies. */
export const spotDictionaries = {
  sizeSide: orInWords('jc_size_side', '小号侧', '大号侧'),
  // as the other kinds of detection name their phases
  phase: () => dictItems('OLVU_PHASE'),
  detectPart: orInWords(
    'jc_detect_part',
    '耐张线夹',
    '引流板',
    '接续管',
    '并沟线夹',
    '导线',
    '绝缘子',
    '避雷器',
    '其他',
  ),
  subConductor: orInWords('jc_sub_conductor', ...'12345678'),
}
