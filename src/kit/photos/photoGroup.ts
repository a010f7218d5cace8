import { computed, reactive, toRefs } from 'vue'
import type { PhotoListOf } from './photoList'

/**
 * The photos of a form that belong to one of its rows, as a list of their own; the form's draft keeps them all.
 * `mayAdd` is asked before the camera opens, and tells the user why not.
 */
export const photoGroup = (
  list: PhotoListOf,
  group: string,
  mayAdd: () => boolean | Promise<boolean> = () => true,
): PhotoListOf =>
  reactive({
    ...toRefs(list),
    photos: computed(() => list.photos.filter(photo => photo.group === group)),
    add: async () => ((await mayAdd()) ? list.add(undefined, group) : undefined),
  })
