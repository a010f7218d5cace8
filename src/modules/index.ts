// the component library's styles come with the first screen that needs them, not with the login
import 'vant/lib/index.css'
import '@/kit/theme.css'
// what most screens are made of is there before the first of them opens
import '@/kit/screen/Screen.vue'
import '@/kit/list/PagedList.vue'
import '@/kit/list/Row.vue'
import '@/kit/load/Loaded.vue'
import { addScreens, type ScreenTable } from '@/core/screens'

/** Each feature, or each folder of a large one, has its table of screens in a file `screens.ts` and is found by it. */
const tables = import.meta.glob<{ screens: ScreenTable }>(['./*/screens.ts', './*/*/screens.ts'], { eager: true })
for (const { screens } of Object.values(tables)) addScreens(screens)
