import { ref } from 'vue'
import { showToastTop } from '@/core/feedback'
import { classificationChain, isRequired, levelOnPhone } from '@/domain/classification/classification'
import type { Classification, Part } from '@/domain/classification/riskLibrary'
import { haveLibrary } from '@/domain/local/riskLibrary'

export const noLibrary = '手机上还没有风险库，请联网后下载基础数据。不分类也可以上报。'

/** The rows of each generation's form. */
const rows: Record<'first' | 'upgraded', Part[]> = {
  first: ['sdss', 'sblx', 'sbbj', 'fxlx', 'fxbx'],
  upgraded: ['sblx', 'sdsb', 'sbbj'],
}
/** The checks of the upgraded form ask for its rows by these words. */
const labels = { first: {}, upgraded: { sblx: '部件', sdsb: '部位', sbbj: '部位种类' } }

/** Classifies level by level against the library on the phone. */
export function localChain(chosen: () => Classification, library: keyof typeof rows) {
  /** Without a library on the phone no level can be chosen, and none is required. */
  const canChoose = ref(false)
  void haveLibrary().then(have => (canChoose.value = have))
  return classificationChain(chosen, {
    library,
    labels: labels[library],
    rows: rows[library],
    required: level => library === 'upgraded' && canChoose.value && isRequired(level),
    async local(part, parentId) {
      const entries = await levelOnPhone(library, part, parentId)
      if (!entries) showToastTop(noLibrary)
      return entries?.length ? entries : undefined
    },
  })
}
