import type { Viewer } from 'cesium'
import { computed, onScopeDispose, reactive, ref, type Ref } from 'vue'
import { installation } from '@/core/installation'
import { endDrawing, hasWebGL, loadLibrary } from './library'
import { showGlobe, type Source } from './scene'

const sources: Source[] = ['地形', '影像', '点云']
const notes = { loading: '加载中...', failed: '加载失败', blind: '本机不支持 WebGL，无法显示三维地图' }

/** Terrain, imagery and a point cloud of the office's own data server, around one tower. */
export function globeMapIndexCtrl(element: Readonly<Ref<HTMLElement | null>>) {
  const state = ref<keyof typeof notes | 'shown'>('loading')
  const lacking = reactive(new Set<Source>())
  let viewer: Viewer | undefined
  onScopeDispose(() => {
    if (!viewer) return
    const { canvas } = viewer
    viewer.destroy()
    // the library itself holds on to it
    endDrawing(canvas)
  })

  async function open() {
    state.value = hasWebGL() ? 'loading' : 'blind'
    if (state.value === 'blind') return
    try {
      const [library, { globe = {} }] = await Promise.all([loadLibrary(), installation()])
      // the user may have left meanwhile
      if (!element.value) return
      viewer = showGlobe(library, element.value, globe, lacking)
      state.value = 'shown'
    } catch {
      state.value = 'failed'
    }
  }
  const note = computed(() => {
    if (state.value !== 'shown') return notes[state.value]
    return lacking.size ? `没有${sources.filter(source => lacking.has(source)).join('、')}数据` : ''
  })
  return { state, note, open }
}
