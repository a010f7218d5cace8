// Signatures travel inside a paper, as pictures in text form.

export const picturesIn = (paper: unknown): string[] => JSON.stringify(paper ?? '').match(/data:image[^"]+/g) ?? []

/**
 * Whether the cloud has a signature that was given here since the paper was opened: then it was the user who has moved
 * it on, and no colleague. `opened` are the pictures that the paper came with.
 */
export const hasOwnSignature = (entered: unknown, opened: readonly string[], stored: unknown) =>
  picturesIn(entered).some(picture => !opened.includes(picture) && picturesIn(stored).includes(picture))
