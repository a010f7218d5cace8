import { ref } from 'vue'
import { showToastTop } from '@/core/feedback'
import { classificationChain, type Entry, isRequired } from '@/domain/classification/classification'
import type { Classification, Part } from '@/domain/classification/riskLibrary'
import { haveLibrary, libraryLevels as levels } from '@/domain/local/riskLibrary'

export const noLibrary = '手机上还没有风险库，请联网后下载基础数据。不分类也可以上报。'

/** The rows of each generation's form, and what each offers below the choice above it. */
const steps: Record<'first' | 'upgraded', Partial<Record<Part, (parentId: string) => Promise<Entry[]>>>> = {
  first: {
    sdss: levels.facilities,
    sblx: levels.typesOf,
    sbbj: levels.partsOfType,
    fxlx: levels.risksOf,
    fxbx: levels.symptomsOf,
  },
  upgraded: { sblx: levels.typesWithFacility, sdsb: levels.devicesOf, sbbj: levels.partsOfDevice },
}
/** The checks of the upgraded form ask for its rows by these words. */
const labels = { first: {}, upgraded: { sblx: '部件', sdsb: '部位', sbbj: '部位种类' } }

/** Classifies level by level against the library on the phone. */
export function localChain(chosen: () => Classification, library: keyof typeof steps) {
  /** Without a library on the phone no level can be chosen, and none is required. */
  const canChoose = ref(false)
  void haveLibrary().then(have => (canChoose.value = have))
  return classificationChain(chosen, {
    library,
    labels: labels[library],
    rows: Object.keys(steps[library]) as Part[],
    required: level => library === 'upgraded' && canChoose.value && isRequired(level),
    async local(part, parentId) {
      if (!(await haveLibrary())) return void showToastTop(noLibrary)
      const entries = await steps[library][part]!(parentId)
      return entries.length ? entries : undefined
    },
  })
}
