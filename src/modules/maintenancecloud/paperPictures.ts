// Signatures travel inside a paper, as pictures in text form.

export const picturesIn = (paper: unknown): string[] => JSON.stringify(paper ?? '').match(/data:image[^"]+/g) ?? []

/** The signatures that were given here since the paper was `opened`. */
export const newPictures = (entered: unknown, opened: unknown) =>
  picturesIn(entered).filter(picture => !picturesIn(opened).includes(picture))
