import { isLost } from '@/core/upload'

/**
 * For a question that goes with a save. Where the server answers with an error, the save goes on without an answer;
 * only a lost connection stops it.
 */
export const unlessLost = <T>(request: Promise<T>) =>
  request.catch((failure): undefined => {
    if (isLost(failure)) throw failure
  })
