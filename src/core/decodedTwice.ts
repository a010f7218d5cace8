/**
 * Half a character, as a cut-off emoji leaves it, has no encoding and is replaced. The position that a phone gives may
 * have `null` for an address.
 */
const encodable = (text?: string | null) => (text ?? '').replace(/\p{Surrogate}/gu, '\uFFFD')

/** One text that a server decodes twice: it is encoded here, and once more by the request. */
export const uriText = (text?: string | null) => encodeURI(encodable(text))
/** The same for a text in which the signs that have a meaning in an address are encoded too. */
export const componentText = (text?: string | null) => encodeURIComponent(encodable(text))

/**
 * Several such texts. One that is missing goes out empty.
 *
 *     const params = { id, phone, ...decodedTwice({ remarks, address }) }
 */
export const decodedTwice = <T extends { [Name in keyof T]?: string | null }>(texts: T) =>
  Object.fromEntries(
    Object.entries<string | null | undefined>(texts).map(([name, text]) => [name, uriText(text)]),
  ) as Record<keyof T, string>
