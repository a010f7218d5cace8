import { computed, onScopeDispose, reactive } from 'vue'
import { alert, busy, showToastTop } from '@/core/feedback'
import { getPosition } from '@/core/position'
import { stillHere } from '@/core/screens'
import type { Tower } from '@/domain/towers/records'
import { guardUnsaved } from '@/kit/form/unsaved'
import { toRecord } from '@/kit/photos/destinations'
import { photoList } from '@/kit/photos/photoList'
import { fourFixes } from './fourFixes'
import { saveCoordinates } from './saveCoordinates'

const title = '杆塔校验'

/** Checks where a tower stands: a photo of it, four fixes, and the user's word that the new place is right. */
export function verification(tower: Pick<Tower, 'id'>, saved: () => unknown) {
  const photos = photoList({
    single: true,
    camera: 'options',
    mark: async () => [(await busy('正在定位...', 60_000, () => getPosition())).addr ?? ''],
    to: toRecord({
      owner: () => tower.id,
      when: 'later',
      url: '/image/uploadImageForNewURL',
      accepted: 'unrefused',
      fields: ({ file }) => ({ type: 'gtjy', id: tower.id, fileName: file.split('/').pop() }),
    }),
  })
  const check = reactive({
    photo: computed(() => photos.photos.at(0)),
    fixes: fourFixes(title),
    paizhao: () => photos.take(),
    /** Takes the next fix; once all are there it submits. */
    getDingWei: () => (check.fixes.left ? check.fixes.take() : submit()),
  })
  // a photo that was never submitted belongs to nothing
  onScopeDispose(() => void photos.discard())
  guardUnsaved(() => [check.photo?.file, check.fixes.left])
  const here = stillHere()
  async function submit() {
    if (!check.photo) return alert(title, '请拍摄照片？')
    if (!(await saveCoordinates(tower, check.fixes.mean!))) return
    void uploadFile()
    photos.clear()
    check.fixes = fourFixes(title)
    showToastTop('杆塔校验成功')
    await saved()
  }
  /** The photo stays on the phone until the server has it. */
  async function uploadFile() {
    const waiting = await photos.send()
    // on a weak signal he is at the next tower by now, and would take it for verified
    if (here()) await (waiting ? alert('图片上传', photos.why()) : alert(title, '杆塔校验成功'))
  }
  return check
}
