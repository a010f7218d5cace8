const retryAfter = 2000

interface ConnectionEvents {
  opened(): void
  /** One binary message; text messages mean nothing here. */
  arrived(bytes: Uint8Array): void
  dropped(): void
}

/**
 * The one connection to the chat server. After a drop it is opened again, at the address that then holds, without end.
 * An address that cannot be used at all is tried twice.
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
    // what an earlier connection still reports no longer counts
    const current = (tell: () => void) => () => socket === created && tell()
    created.onopen = current(events.opened)
    created.onmessage = ({ data }) =>
      socket === created && data instanceof ArrayBuffer && events.arrived(new Uint8Array(data))
    created.onerror = current(reconnect)
    created.onclose = current(() => {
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
    open: () => void (socket || retry || createWebSocket()),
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
