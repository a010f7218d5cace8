import { phone } from './phone'

/** Reads one QR or bar code. Its `text` is empty when the user gave up, and absent when it cannot be read as one. */
export const scan = (): Promise<{ text?: unknown } | undefined> => phone.exec('BarcodeScanner', 'scan', [])
