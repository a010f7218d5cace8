/** An image of a QR code of the text, as an address that a page can show. */
export async function createQrCode(text: string) {
  const { toDataURL } = await import('qrcode')
  return toDataURL(text, { width: 600, margin: 2 })
}
