/*
 * Runs an endless animation by handing each next step to `clock.after`. `type` adds letters until
 * the prompt is whole and then starts `build`, which shows one more part per step and finally
 * schedules `reset` and a new `type`. Under reduced motion the finished state is set at once and
 * nothing is scheduled.
 */
import type { DemoClock } from '../kit/use-demo'

const PROMPT = 'a warm storefront for a small-batch coffee roaster, with brew guides'

/** The status once so many parts are visible. */
const BUILD_STATUS_STEPS: Record<number, string> = {
  0: 'Reading your prompt…',
  1: 'Generating layout…',
  2: 'Pulling products from your catalog…',
  4: 'Wiring checkout & payments…',
}

/** Types a prompt, assembles the sample storefront part by part, holds it, and starts over. */
export function startPromptBuildDemo(root: Element, clock: DemoClock): void {
  const parts = [...root.querySelectorAll('.qr-part')]
  const prompt = root.querySelector('.qr-prompt')
  const status = root.querySelector('.qr-status')
  const showCaret = (shown: boolean) => root.querySelector('.lp-caret')?.classList.toggle('invisible', !shown)
  const showVeil = (shown: boolean) => root.querySelector('.qr-veil')?.classList.toggle('off', !shown)

  function showParts(count: number) {
    for (const [index, part] of parts.entries()) part.classList.toggle('on', index < count)
    // Counts without an entry keep the previous label: 3 parts still show the text for 2.
    const label = BUILD_STATUS_STEPS[count]
    if (status && label) status.textContent = label
  }
  function reset() {
    showParts(0)
    showVeil(true)
    showCaret(true)
  }
  function type(length: number) {
    if (prompt) prompt.textContent = PROMPT.slice(0, length)
    if (length < PROMPT.length) return clock.after(34, () => type(length + 1))
    showCaret(false)
    if (!clock.reduced) clock.after(650, () => build(1))
  }
  function build(count: number) {
    showParts(count)
    // With 8 parts the count runs to 9, so the last part is visible for 360 ms before the veil
    // lifts.
    if (count <= parts.length) return clock.after(360, () => build(count + 1))
    showVeil(false)
    clock.after(3600, reset)
    clock.after(4000, () => type(0))
  }

  // Has to come before `type`, which under reduced motion hides the caret that `reset` shows.
  reset()
  type(clock.reduced ? PROMPT.length : 0)
  if (clock.reduced) {
    showParts(parts.length)
    showVeil(false)
  }
}
