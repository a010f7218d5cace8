const folded = (text: string) => text.normalize('NFKC').toLowerCase()

/** Whether a search on the phone finds a name: "220kv" and "２２０ｋＶ", as some keyboards type it, find "220kV泉东线". */
export const contains = (name: string | undefined, typed: string) => folded(name ?? '').includes(folded(typed.trim()))
