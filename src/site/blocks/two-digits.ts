/**
 * Pads with a zero: 7 gives `07`, 12 stays `12`, 100 keeps three digits.
 */
export const twoDigits = (count: number) => String(count).padStart(2, '0')
