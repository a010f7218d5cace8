// Requests that no real server is known to speak; docs/servers/ lists them, with their members.

export const slantSave = '/olvuTowerSlant/save'
export const earthingSave = '/olvuLineResistance/save'
export const theodoliteSave = '/detectionJcky/save'
export const foundationSave = '/basicInspect/save'
export const crossSpanSave = '/fallochiLineApp/save'

/** The dictionary behind an isolated span's 相序. */
export const phaseSeqType = 'install_phase_type'

/** What names the span and the tester of a stored clamp or sleeve. */
export interface StoredClampNames {
  startTowerNo?: string
  endTowerNo?: string
  testingPersonnelName?: string
}

/** What a stored sub-span measurement has beside the members of its span, named as in the save. */
export interface StoredSubSpans {
  createById?: string
  createByName?: string
  createDateStr?: string
  reals?: string
  realIds?: string
}
