import { fileTypes, visitFiles } from '@/domain/local/visits'

export interface Picture {
  filepath?: string
  fileremarkname?: string
  /** 1 for the photo of the check-in, 3 for that of the check-out, 2 for all others. */
  picType: 1 | 2 | 3
}

const picTypes: Record<string, Picture['picType']> = { 签到: 1, 签退: 3 }
/** The photos of a visit, as the lists show them. */
export async function picturesOf(opid?: string): Promise<Picture[]> {
  const rows = opid ? await visitFiles.all({ opid, type: fileTypes.photo }) : []
  return rows.map(({ filepath, fileremarkname }) => ({
    filepath,
    fileremarkname,
    picType: picTypes[fileremarkname ?? ''] ?? 2,
  }))
}
