/*
 * Turns a list of scripts into the function that runs a frame's animation. Showing a scene marks
 * it and its dot with `on`, writes its label and calls the script's `enter` with helpers bound to
 * that scene. All waiting goes through the given `DemoClock`, so stopping the clock ends the loop
 * and any entrance under way.
 */
import { easeOut, tween } from '../kit/tween'
import type { DemoClock } from '../kit/use-demo'

type Caption = [text: string, tone: 'grey' | 'blue' | 'green']

/** The steps of a scene's entrance. Each resets its elements first; the n-th match starts `n * gap` later. */
function createEntrance(scene: Element, clock: DemoClock) {
  // Searches inside the one scene, so scripts can use short selectors such as `i` without touching
  // other scenes.
  const all = (selector: string) => [...scene.querySelectorAll<HTMLElement>(selector)]
  return {
    // With `at` 200 and `gap` 100, three matches appear at 200, 300 and 400 ms.
    reveal(selector: string, at: number, gap = 0) {
      for (const [index, element] of all(selector).entries()) {
        element.classList.remove('on')
        clock.after(at + gap * index, () => element.classList.add('on'))
      }
    },
    relabel(selector: string, before: Caption, after: Caption, at: number, gap = 0) {
      for (const [index, element] of all(selector).entries()) {
        const write = ([text, tone]: Caption) => {
          element.textContent = text
          element.dataset.tone = tone
        }
        // Written at once, so a replayed scene starts from its first caption and not from the one
        // the last round left behind.
        write(before)
        clock.after(at + gap * index, () => write(after))
      }
    },
    countUp(
      selector: string,
      target: number,
      format: (value: number) => string,
      at: number,
      duration: number,
    ) {
      // Counts in the first match only; a selector that finds nothing leaves the scene as it is.
      const [element] = all(selector)
      if (!element) return
      element.textContent = format(0)
      clock.after(at, () =>
        tween(clock, duration, (progress) => {
          element.textContent = format(target * easeOut(progress))
        }),
      )
    },
  }
}

export interface SceneScript {
  label: string
  /** In milliseconds. */
  duration: number
  /**
   * Called afresh each time the scene comes up. Steps still waiting aren't cancelled when the next
   * scene enters, so they should fit within `duration`.
   */
  enter: (entrance: ReturnType<typeof createEntrance>) => void
}

/** Loops through the scenes of a `SceneFrame`; under reduced motion only the first is shown. */
export function playScenes(scripts: SceneScript[]) {
  return (frame: Element, clock: DemoClock) => {
    // Scenes, dots and scripts are matched by position, so they must come in the same order.
    const scenes = frame.querySelectorAll('.sc-scene')
    const dots = frame.querySelectorAll('.sc-dot')
    const phase = frame.querySelector('.sc-phase')
    const show = (index: number) => {
      const scene = scenes[index]
      const script = scripts[index]
      // An index without a scene or a script schedules nothing further, so the lists need equal
      // lengths for the loop to keep going.
      if (!scene || !script) return
      for (const list of [scenes, dots]) {
        for (const [at, element] of list.entries()) element.classList.toggle('on', at === index)
      }
      if (phase) phase.textContent = script.label
      script.enter(createEntrance(scene, clock))
      // The remainder leads back to the start: with two scripts, index 1 is followed by 2 % 2 = 0.
      // A single script replays itself.
      if (!clock.reduced) clock.after(script.duration, () => show((index + 1) % scripts.length))
    }
    show(0)
  }
}
