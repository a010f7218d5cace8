import { expect, test, vi } from 'vitest'
import { drawing } from './drawing'

test('a text stands where the user has tapped, though the keyboard has made the picture smaller since', async () => {
  const pen = { drawImage() {}, fillText: vi.fn() }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(pen as never)
  const surface = drawing({ width: 800, height: 600 } as ImageBitmap)
  surface.tool.value = 'text'
  const shown = vi.spyOn(surface.canvas, 'getBoundingClientRect')
  shown.mockReturnValue(new DOMRect(0, 100, 400, 300))
  await surface.write(new PointerEvent('pointerdown', { clientX: 200, clientY: 250 }), async () => {
    shown.mockReturnValue(new DOMRect(100, 60, 200, 150))
    return ' 裂纹 '
  })
  expect(pen.fillText).toHaveBeenCalledWith('裂纹', 400, 300)
})
