/** The number that a phone shares with no other. */
export function isImei(code: string): boolean {
  const sum = [...code].reduce((total, digit, index) => {
    const value = Number(digit) * (index % 2 ? 2 : 1)
    return total + (value > 9 ? value - 9 : value)
  }, 0)
  return /^\d{15}$/.test(code) && sum % 10 === 0
}
