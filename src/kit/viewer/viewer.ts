import { onBackKey } from '@/core/screens'

/** Shows pictures over the whole screen: swipe between them, pinch to zoom, close with a tap or the back key. */
export async function viewPictures(pictures: string[], start = 0) {
  const { showImagePreview } = await import('vant')
  const release = onBackKey(102, () => viewer.close())
  const viewer = showImagePreview({
    images: pictures,
    startPosition: start,
    closeable: true,
    minZoom: 0.8,
    onClose: release,
  })
}
