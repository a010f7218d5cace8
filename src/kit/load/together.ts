/**
 * Waits for all of them, also where one has failed before, and then throws its failure: until the last has been answered
 * the screen stays covered, or a renewal says nothing.
 */
export async function together(work: readonly unknown[]) {
  await Promise.allSettled(work)
  await Promise.all(work)
}
