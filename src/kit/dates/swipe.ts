/** The listeners by which a finger turns a strip: `v-on="swipe(strip)"`, made once for the strip. */
export function swipe(strip: { TurnRight(): unknown; TurnLeft(): unknown }) {
  let from = 0
  return {
    touchstartPassive: ({ touches }: TouchEvent) => (from = touches[0].clientX),
    touchendPassive({ changedTouches }: TouchEvent) {
      const across = changedTouches[0].clientX - from
      if (Math.abs(across) > 50) return across > 0 ? strip.TurnRight() : strip.TurnLeft()
    },
  }
}
