/** Loads the converter that spells Chinese characters in plain letters, so that a text is found either way. */
export async function loadPinyin() {
  const { pinyin } = await import('pinyin-pro')
  return (text: string) => pinyin(text, { toneType: 'none', type: 'array' }).join('').toLowerCase()
}
