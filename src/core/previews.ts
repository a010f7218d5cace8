import { onScopeDispose } from 'vue'

/**
 * The browser keeps a copy of each file of the phone that a page shows, as large as the photo, until its address is given
 * back. Returns the function through which a screen passes these addresses: they are given back when it closes.
 */
export function previewsOfScreen() {
  const addresses: string[] = []
  let isClosed = false
  const release = () => addresses.splice(0).forEach(URL.revokeObjectURL)
  onScopeDispose(() => {
    isClosed = true
    release()
  }, true)
  return (address: string) => {
    addresses.push(address)
    // the file was still being read as the user left
    if (isClosed) release()
    return address
  }
}
