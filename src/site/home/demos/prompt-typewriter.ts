/*
 * Types sample prompts into the page one character at a time, pauses, erases them and goes on to
 * the next. The three inner functions hand over to one another through timers on the clock.
 */
import type { DemoClock } from '../../kit/use-demo'
import { findPart } from './demo-dom'

const PROMPTS = [
  'a minimalist store for handmade ceramics',
  'a bold streetwear shop with a lookbook',
  'a marketplace for local coffee roasters',
]

export function startPromptTypewriter(root: Element, clock: DemoClock): void {
  const text = findPart(root, 'prompt')
  if (!text) return
  const play = (turn: number) => {
    // The turn keeps growing and the remainder wraps it: turn 3 gives 3 % 3 = 0, the first prompt
    // again.
    const prompt = PROMPTS[turn % PROMPTS.length] ?? ''
    const type = (length: number) => {
      text.textContent = prompt.slice(0, length)
      // With reduced motion the whole prompt is already written by now, so returning here leaves
      // it standing with no timer set.
      if (clock.reduced) return
      if (length < prompt.length) clock.after(42, () => type(length + 1))
      else clock.after(2200, () => erase(length + 1))
    }
    const erase = (length: number) => {
      text.textContent = prompt.slice(0, length)
      if (length > 0) clock.after(22, () => erase(length - 1))
      else clock.after(400, () => play(turn + 1))
    }
    type(clock.reduced ? prompt.length : 0)
  }
  play(0)
}
