import { phone } from './phone'

/** Reads one QR or bar code. `text` is empty when the user gave up, and missing when the code cannot be read. */
export const scan = (): Promise<{ text?: unknown } | undefined> => phone.exec('BarcodeScanner', 'scan', [])
