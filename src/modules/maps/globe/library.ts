import type * as Cesium from 'cesium'

export type Library = typeof Cesium
let loading: Promise<Library> | undefined

/** The library has several megabytes: it is loaded when the globe is first opened, and not kept for offline starts. */
export function loadLibrary() {
  loading ??= new Promise<Library>((resolve, reject) => {
    const base = new URL('globe/', document.baseURI).href
    Object.assign(window, { CESIUM_BASE_URL: base })
    const styles = Object.assign(document.createElement('link'), {
      rel: 'stylesheet',
      href: `${base}Widgets/widgets.css`,
    })
    const script = Object.assign(document.createElement('script'), { src: `${base}Cesium.js` })
    script.addEventListener('load', () => resolve(Reflect.get(window, 'Cesium')))
    script.addEventListener('error', () => {
      styles.remove()
      script.remove()
      loading = undefined
      reject(new Error('the globe library did not load'))
    })
    document.head.append(styles, script)
  })
  return loading
}

/** A page may hold only a few drawing contexts, each with much memory: gives back that of the canvas, if it has one. */
export function endDrawing(canvas: HTMLCanvasElement) {
  const drawing = canvas.getContext('webgl2') ?? canvas.getContext('webgl')
  drawing?.getExtension('WEBGL_lose_context')?.loseContext()
  return !!drawing
}
export const hasWebGL = () => endDrawing(document.createElement('canvas'))
