/** The dictionaries that say where on a tower a spot lies. */
export const spotDictionaries = {
  sizeSide: 'jc_size_side',
  phase: 'OLVU_PHASE',
  detectPart: 'jc_detect_part',
  subConductor: 'jc_sub_conductor',
}
