/**
 * Loads the converter that spells Chinese characters in plain letters, so that a text is found either way. Some
 * characters read differently as a surname, which stands at the `head` of a name.
 */
export async function loadPinyin() {
  const { pinyin } = await import('pinyin-pro')
  return (text: string, surname: 'off' | 'head' = 'off') =>
    // `v`: no keyboard offers "ü"
    pinyin(text, { toneType: 'none', type: 'array', v: true, surname }).join('').toLowerCase()
}
