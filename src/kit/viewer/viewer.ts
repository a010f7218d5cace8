import { onBackKey } from '@/core/screens'

/**
 * Shows pictures over the whole screen: swipe between them, pinch to zoom, close with a tap or the back key. `held` is
 * told which one was pressed long; the viewer closes when it answers true.
 */
export async function viewPictures(pictures: string[], start = 0, held?: (picture: string) => Promise<boolean>) {
  const { showImagePreview } = await import('vant')
  const release = onBackKey(102, () => viewer.close())
  const viewer = showImagePreview({
    images: pictures,
    startPosition: start,
    closeable: true,
    minZoom: 0.8,
    onClose: release,
    // named in every call: the component library keeps what an earlier one has set
    ...{
      onLongPress: held && (async ({ index }: { index: number }) => (await held(pictures[index])) && viewer.close()),
    },
  })
}
