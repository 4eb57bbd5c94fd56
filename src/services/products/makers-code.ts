/** Whether the code has the length and the check digit of those that makers print on all pieces. */
export function isMakersCode(code: string): boolean {
  const digits = [...code].reverse().map(Number)
  const sum = digits.reduce((total, digit, at) => total + digit * (at % 2 ? 3 : 1), 0)
  return /^(\d{8}|\d{12,13})$/.test(code) && sum % 10 === 0
}
