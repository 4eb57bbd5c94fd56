/** Parses a money or quantity cell, ignoring any currency or unit; NaN if it can't be parsed. */
export function parseLooseNumber(value: unknown): number {
  const text = String(value ?? '')
    .trim()
    // The dot in "Rs. 500" is not a decimal point.
    .replace(/^[^\d+\-.]*\p{L}\./u, '')
    .replace(/^[^\d+\-.]+/, '')
    .replace(/[^\d+\-.,]+$/, '')
    .replace(/[^\d.,+\-eE]/g, '')
    .replace(/(?<=\d),(?=\d{3}\b)/g, '')
  const number = /^[+-]?\d*\.?\d+(?:[eE][+-]?\d+)?$/.test(text) ? Number(text) : Number.NaN
  return Number.isFinite(number) ? number : Number.NaN
}
