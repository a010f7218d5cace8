import { computed, reactive, toRefs } from 'vue'
import type { PhotoListOf } from './photoList'

/** Those of a form's photos that belong to one of its rows, as a list of their own; the form's draft keeps them all. */
export const photoGroup = (list: PhotoListOf, group: string): PhotoListOf =>
  reactive({
    ...toRefs(list),
    photos: computed(() => list.photos.filter(photo => photo.group === group)),
    add: () => list.add(undefined, group),
  })
