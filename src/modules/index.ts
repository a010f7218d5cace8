// the base styles of the component library: the login does without them. The styles of each component come with it
// (vite.config.ts)
import 'vant/es/style/base.css'
import '@/kit/theme.css'
// what most screens are made of is there before the first of them opens
import '@/kit/screen/Screen.vue'
import '@/kit/list/PagedList.vue'
import '@/kit/list/Row.vue'
import '@/kit/load/Loaded.vue'
import '@/core/afterLogin'
import { addScreens, stateOf } from '@/core/screenTable'
import { tables } from './tables'

for (const table of tables) addScreens(table)
// what a feature does while none of its screens is open (such as listening for messages) stands in its `background.ts`
import.meta.glob('./*/background.ts', { eager: true })

// most screens are lists. Loading one of them while the user looks at the home fetches the page that they all share
const fetchListPage = async () => stateOf('signList').load()
setTimeout(() => void fetchListPage().catch(() => {}), 1000)
