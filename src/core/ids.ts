/**
 * A record id made on the phone, so that photos can be filed under a record that is not saved yet: 30 random digits, one
 * of them from 8 to B as in a UUID, and the time.
 */
export function makeId() {
  const digits = Array.from(crypto.getRandomValues(new Uint8Array(30)), byte => byte & 15)
  digits[19] = (digits[19] & 3) + 8
  return digits.map(digit => digit.toString(16).toUpperCase()).join('') + Date.now()
}
