/**
 * There is no usable answer, and the user has been told (unless the request was `quiet`). Screens let it pass; the
 * application swallows it.
 */
export class RequestFailed extends Error {
  constructor(
    readonly url: string,
    /**
     * Below 0: nobody answered. 0: there is nothing more to tell. The user who asked has logged out since, or waits no
     * longer, or reads of it in a bar, or the phone has found no position.
     */
    readonly status: number,
    readonly body = '',
    /** Not all of the request has left the phone: no server can have worked on it. */
    readonly unsent = false,
  ) {
    super(`${url}: ${status}`)
    this.name = 'RequestFailed'
  }
}
