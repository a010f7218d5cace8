/*
 * Takes in the pictures and voice notes of a defect and files each under the defect's id, whether
 * or not that defect is known yet.
 */
import type { Answers } from '../answers'
import { recordFiles } from '../risk/dangers'
import { keepUpload } from '../session/uploads'

export const answers: Answers = {
  // the files of a defect come before the defect itself
  'POST /lineReYs/uploadYsDangerImages'({ id, recordId, type, voiceLength }, world, call) {
    // One missing part refuses the whole upload, before anything is kept.
    if (!id || !recordId || !call.files.length || !['1', '2'].includes(type)) return { resultInfo: 'error' }
    const kind = type === '1' ? 'xlys_fxsb' : 'voice1'
    recordFiles(world).push({ id, opid: recordId, kind, voiceLength, filepath: keepUpload(world, call, kind).slice(1) })
    return { resultInfo: 'success' }
  },
}
