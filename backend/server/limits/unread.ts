import { currentSender } from '../database/sender.ts'
import { HttpError } from '../edge-function.ts'

/** In characters. Several tills of one account may load a large catalogue over the same slow line. */
const MOST_UNREAD = 256_000_000
/** A connection costs about as much itself. */
const SHORT = 100_000

let unread: { name: string; length: number; isAnswered: () => boolean }[] = []

/**
 * Counts a response that stays in memory until its reader has taken it, and refuses whoever leaves too much there. Called
 * inside the transaction, it also undoes what the response would report.
 */
export function holdResponse(length: number): void {
  const { name, isAnswered } = currentSender()
  if (length < SHORT || !isAnswered) return
  unread = unread.filter((response) => !response.isAnswered())
  const held = unread.reduce((sum, response) => sum + (response.name === name ? response.length : 0), length)
  if (held > MOST_UNREAD) {
    const message = 'Too many long responses are still on their way to you. Please try again in a moment.'
    throw new HttpError('responses_unread', message, 429, 5)
  }
  unread.push({ name, length, isAnswered })
}
