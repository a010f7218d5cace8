const retryAfter = 2000

interface ConnectionEvents {
  opened(): void
  /** Told of binary messages; the chat has no others. */
  received(bytes: Uint8Array): void
  dropped(): void
}

/**
 * The one connection to the chat server. After a drop it is tried again every two seconds until it opens, each time at
 * the address that `address` returns. An address that the browser itself refuses is tried twice.
 */
export function chatConnection(address: () => string, events: ConnectionEvents) {
  let socket: WebSocket | undefined
  let retry: ReturnType<typeof setTimeout> | undefined

  function createWebSocket() {
    let created: WebSocket
    try {
      created = new WebSocket(address())
    } catch {
      socket = undefined
      return reconnect()
    }
    socket = created
    created.binaryType = 'arraybuffer'
    /** Once another connection has replaced this one, its events are ignored. */
    const whileCurrent =
      <E>(handle: (event: E) => void) =>
      (event: E) => {
        if (socket === created) handle(event)
      }
    created.onopen = whileCurrent(events.opened)
    created.onmessage = whileCurrent(({ data }: MessageEvent) => {
      if (data instanceof ArrayBuffer) events.received(new Uint8Array(data))
    })
    created.onerror = whileCurrent(reconnect)
    created.onclose = whileCurrent(() => {
      events.dropped()
      reconnect()
    })
  }
  /** Called for the close and for the error of one failed connection: the second call does nothing. */
  function reconnect() {
    if (retry) return
    retry = setTimeout(() => {
      createWebSocket()
      // cleared only now: if the address was refused again, `reconnect` has found a retry, and there is no third try
      retry = undefined
    }, retryAfter)
  }

  return {
    /** Connects, unless a connection is there or on its way. */
    open() {
      if (!socket && !retry) createWebSocket()
    },
    /** Sends a frame; false when there is no open connection. */
    send(frame: Uint8Array<ArrayBuffer>) {
      if (socket?.readyState !== 1) return false
      socket.send(frame)
      return true
    },
    /** Gives up a connection whose network is gone; it comes back like any other that dropped. */
    drop: () => socket?.close(),
    end() {
      clearTimeout(retry)
      retry = undefined
      const last = socket
      socket = undefined
      last?.close()
    },
  }
}
