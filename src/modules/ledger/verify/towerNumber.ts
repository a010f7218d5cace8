/** Digits, with at most one "+" or "-" among them: towers added later stand between two numbers, as in "6+1". */
export const checkIsAllNumber = (towerNo: string) => /^(?=.*\d)\d*[+-]?\d*$/.test(towerNo)
/** Numbers have three digits in a tower's name. */
export const padded = (towerNo: string) => towerNo.padStart(3, '0')
