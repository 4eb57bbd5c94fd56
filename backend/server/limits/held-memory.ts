import { currentSender } from '../database/sender.ts'
import { HttpError } from '../edge-function.ts'

/** In bytes. Several tills of one account may load a large catalogue over the same slow line. */
const MOST_HELD = 256_000_000
/** A connection costs about as much itself. */
const SHORT = 100_000

let held: { name: string; length: number; isAnswered: () => boolean }[] = []

/**
 * Counts what a request keeps in memory until its response has been taken, and refuses whoever has too much there. A long
 * response is counted inside its transaction, so that the refusal undoes what it would report.
 */
export function holdInMemory(length: number): void {
  const { name, isAnswered } = currentSender()
  if (length < SHORT || !isAnswered) return
  held = held.filter((one) => !one.isAnswered())
  const total = held.reduce((sum, one) => sum + (one.name === name ? one.length : 0), length)
  if (total > MOST_HELD) {
    const message =
      'Too much of what you have sent or asked for is still on its way. Please try again in a moment.'
    throw new HttpError('too_much_on_its_way', message, 429, 5)
  }
  held.push({ name, length, isAnswered })
}
