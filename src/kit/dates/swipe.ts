/** The listeners by which a finger turns a strip: `v-on="swipe(strip)"`, made once for the strip. */
export function swipe(strip: { TurnRight(): unknown; TurnLeft(): unknown }) {
  let from = { clientX: 0, clientY: 0 }
  return {
    touchstartPassive({ touches: [{ clientX, clientY }] }: TouchEvent) {
      // copied: some browsers move the touch itself along with the finger
      from = { clientX, clientY }
    },
    touchendPassive({ changedTouches: [{ clientX, clientY }] }: TouchEvent) {
      const across = clientX - from.clientX
      // a finger that scrolls drifts a little
      if (Math.abs(across) < Math.max(50, 2 * Math.abs(clientY - from.clientY))) return
      return across > 0 ? strip.TurnRight() : strip.TurnLeft()
    },
  }
}
