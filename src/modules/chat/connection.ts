const retryAfter = 2000

interface ConnectionEvents {
  opened(): void
  /** One binary message; text messages mean nothing here. */
  arrived(bytes: Uint8Array): void
  dropped(): void
}

/**
 * The one connection to the chat server. After a drop it is opened again and again, at the address that `address` then
 * answers. An address that cannot be used at all is tried twice.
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
    /** Events of an earlier connection, which this one has replaced, are ignored. */
    const whileCurrent =
      <E>(handle: (event: E) => void) =>
      (event: E) => {
        if (socket === created) handle(event)
      }
    created.onopen = whileCurrent(events.opened)
    created.onmessage = whileCurrent(({ data }: MessageEvent) => {
      if (data instanceof ArrayBuffer) events.arrived(new Uint8Array(data))
    })
    created.onerror = whileCurrent(reconnect)
    created.onclose = whileCurrent(() => {
      events.dropped()
      reconnect()
    })
  }
  /** A close and an error together are one reason to try again. */
  function reconnect() {
    if (retry) return
    retry = setTimeout(() => {
      createWebSocket()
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
