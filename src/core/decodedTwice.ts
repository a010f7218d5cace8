/**
 * Half a character, as a cut-off emoji leaves it, has no encoding and is replaced. The position that a phone gives may
 * have `null` for an address.
 */
const encodable = (text?: string | null) => (text ?? '').replace(/\p{Surrogate}/gu, '\uFFFD')

/**
 * Texts that a server decodes twice: they are encoded here, and once more by the request. One that is missing goes out
 * empty.
 *
 *     const params = { id, phone, ...decodedTwice({ remarks, address }) }
 */
export const decodedTwice = <T extends { [Name in keyof T]?: string | null }>(texts: T) =>
  Object.fromEntries(
    Object.entries<string | null | undefined>(texts).map(([name, text]) => [name, encodeURI(encodable(text))]),
  ) as Record<keyof T, string>
/** The same for one text in which the signs that have a meaning in an address are encoded too. */
export const componentText = (text?: string) => encodeURIComponent(encodable(text))
