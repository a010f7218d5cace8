import { ref, shallowReactive } from 'vue'

/**
 * Marks that the user draws over a photo:
 *
 *     const surface = drawing(await createImageBitmap(photo))
 *     <DrawingSurface :drawing="surface" />
 *     const marked = await surface.export()
 */

type Point = [x: number, y: number]
export interface Mark {
  kind: 'pen' | 'line' | 'text'
  color: string
  /** Width of the stroke; a text is five times as high. */
  width: number
  points: Point[]
  text?: string
}

/** Draws marks over a picture, in the picture's own pixels; its canvas is at any time the drawn result. */
export function drawing(picture: CanvasImageSource & { width: number; height: number }) {
  const canvas = document.createElement('canvas')
  const { width, height } = Object.assign(canvas, { width: picture.width, height: picture.height })
  const pen = canvas.getContext('2d')!
  const marks = shallowReactive<Mark[]>([])
  const tool = ref<Mark['kind']>('pen')
  const color = ref('#f01010')
  /** Width of a stroke in pixels of the screen. */
  const thickness = ref(4)

  function paint({ kind, color, width, points, text = '' }: Mark) {
    const [first, ...rest] = points
    Object.assign(pen, { strokeStyle: color, fillStyle: color, lineWidth: width, lineCap: 'round', lineJoin: 'round' })
    if (kind === 'text') {
      pen.font = `600 ${width * 5}px sans-serif`
      return pen.fillText(text, ...first)
    }
    pen.beginPath()
    pen.moveTo(...first)
    for (const point of kind === 'line' ? rest.slice(-1) : rest) pen.lineTo(...point)
    // a tap alone is a dot
    if (!rest.length) pen.lineTo(...first)
    pen.stroke()
  }
  function repaint() {
    pen.drawImage(picture, 0, 0, width, height)
    marks.forEach(paint)
  }
  repaint()

  /** The picture's pixel under the finger, and how many pixels of the picture are one of the screen. */
  function place({ clientX, clientY }: PointerEvent) {
    const shown = canvas.getBoundingClientRect()
    const scale = width / shown.width
    return { point: [(clientX - shown.left) * scale, (clientY - shown.top) * scale] as Point, scale }
  }

  function add({ point, scale }: ReturnType<typeof place>, text?: string) {
    const mark = { kind: tool.value, color: color.value, width: thickness.value * scale, points: [point], text }
    marks.push(mark)
    paint(mark)
  }

  return {
    canvas,
    marks,
    tool,
    color,
    thickness,
    begin: (event: PointerEvent) => add(place(event)),
    /** Writes where the finger was: while the user is asked for the text, the keyboard makes the picture smaller. */
    async write(event: PointerEvent, ask: () => Promise<string | undefined>) {
      const tapped = place(event)
      const text = (await ask())?.trim()
      if (text) add(tapped, text)
    },
    draw(event: PointerEvent) {
      marks.at(-1)!.points.push(place(event).point)
      repaint()
    },
    undo() {
      marks.pop()
      repaint()
    },
    /** The drawn result as one picture. */
    export: () =>
      new Promise<Blob>((resolve, reject) =>
        canvas.toBlob(made => (made ? resolve(made) : reject(new Error('图片保存失败，请重试!'))), 'image/png'),
      ),
  }
}
export type Drawing = ReturnType<typeof drawing>
