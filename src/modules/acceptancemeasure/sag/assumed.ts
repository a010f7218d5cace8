// Requests and members that no real server is known to speak; docs/servers/ lists them.

export const crossSpanSave = '/fallochiLineApp/save'
/** The dictionary behind an isolated span's 相序. */
export const phaseSeqType = 'install_phase_type'
