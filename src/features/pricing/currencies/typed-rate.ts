import { parseMoney } from '@/ui/money-text'

/** "1.380" and "1,380" are 1380 to some and 1.38 to others, and both are rates. */
const UNCLEAR = /^([1-9]\d{0,2})[.,](\d{3})$/

/** An exchange rate as people type it, or why it isn't one. */
export function readTypedRate(text: string): { rate?: number; error?: string } {
  const [, whole, rest] = UNCLEAR.exec(text.trim()) ?? []
  if (whole) return { error: `Type ${whole}.${rest}0 or ${whole}${rest}` }
  const rate = parseMoney(text, 10)
  return rate && rate > 0 ? { rate } : { error: 'Enter a rate above 0' }
}
