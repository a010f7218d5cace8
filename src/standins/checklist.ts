import { account } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { locals, storedList } from '@/core/locals'
import type { PhotoUnit } from '@/plugins/camera'
import { deleteFileByPath, files } from '@/plugins/files'
import { reactive } from 'vue'
import { keepPicture } from './pictures'

interface Shot {
  /** Whose it is, and of which unit of which tower. */
  of: string
  day: string
  file: string
}
declare module '@/core/locals' {
  interface Stored {
    /** What the checklist camera has taken and not handed over yet. */
    checklistShots: Shot[]
  }
}
function write(shots: Shot[]) {
  try {
    locals.setObject('checklistShots', shots)
  } catch {
    // on a full phone the round goes on; it only would not outlast a reload
  }
}

/**
 * One round of the checklist camera. Each shot is a file from the moment it is taken: after a reload the same user
 * finds it again at the same tower, on the same day. A later day is another visit.
 */
export async function checklistRound(units: PhotoUnit[]) {
  const day = getNowDate()
  // the first line of the watermark is all that tells the camera which tower it is
  const names = units.map(({ code, flagBottomText = '' }) => [account(), code, flagBottomText.split('<br/>')[0]].join())
  const stored = storedList('checklistShots')
  for (const shot of stored) if (shot.day !== day) void deleteFileByPath(shot.file)
  write(stored.filter(shot => shot.day === day))

  const withPreview = async (file: string) => ({ file, preview: await files.preview(file) })
  const earlier = async (name: string) => {
    const found = stored.find(shot => shot.of === name && shot.day === day)
    return found && withPreview(found.file).catch(() => undefined)
  }
  const shots = reactive(await Promise.all(names.map(earlier)))
  const others = () => storedList('checklistShots').filter(shot => !names.includes(shot.of))

  return {
    units: units.map(unit => String(unit.name)),
    shots,
    /**
     * The next unit without a shot, first among those that follow `index`; -1 if there is none. Who has begun with the
     * second unit goes on with the third: back at the first, he would photograph it under a wrong name.
     */
    lackingAfter(index: number) {
      const next = shots.findIndex((shot, at) => !shot && at > index)
      return next >= 0 ? next : shots.findIndex(shot => !shot)
    },
    async keep(index: number, picture: Blob) {
      const [unit, old] = [units[index], shots[index]]
      const mark = String(unit.shuiying) === '1' ? unit : undefined
      shots[index] = await withPreview(await keepPicture(picture, unit, mark))
      write([...others(), ...shots.flatMap((shot, at) => (shot ? { of: names[at], day, file: shot.file } : []))])
      if (old) await deleteFileByPath(old.file)
    },
    /** Returns the file of each unit, which from here on is the caller's. */
    end() {
      write(others())
      // taken out: a shot that is still being written would note them once more
      const taken = shots.splice(0)
      for (const shot of taken) if (shot) URL.revokeObjectURL(shot.preview)
      return taken.map(shot => shot?.file ?? '')
    },
  }
}
export type ChecklistRound = Awaited<ReturnType<typeof checklistRound>>
