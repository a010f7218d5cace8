// Signatures travel inside a paper, as pictures in text form.

export const picturesIn = (paper: unknown): string[] => JSON.stringify(paper ?? '').match(/data:image[^"]+/g) ?? []

/**
 * Whether the cloud has a signature that was given here since the paper was opened: then it was the user who has moved
 * it on, and no colleague. `opened` are the pictures that the paper came with.
 */
export const hasOwnSignature = (entered: unknown, opened: readonly string[], stored: unknown) =>
  picturesIn(entered).some(picture => !opened.includes(picture) && picturesIn(stored).includes(picture))

/**
 * A paper as `saving` remembers and compares it. In place of each picture, which would fill the phone's store, stands
 * its length. The members are sorted, as a paper that comes back after a restart has them in another order.
 */
export const withoutPictures = <P extends object>(paper: P): P => JSON.parse(JSON.stringify(paper, asRemembered))
function asRemembered(_key: string, value: unknown) {
  if (typeof value === 'string' && value.startsWith('data:')) return String(value.length)
  if (typeof value !== 'object' || !value || Array.isArray(value)) return value
  return Object.fromEntries(Object.entries(value).sort(([one], [other]) => (one < other ? -1 : 1)))
}
