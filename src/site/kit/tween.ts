import type { DemoClock } from './use-demo'

/** Calls `show` on every frame with the progress from 0 to 1. */
export function tween(clock: DemoClock, duration: number, show: (progress: number) => void): void {
  const start = performance.now()
  const step = () => {
    const progress = Math.min((performance.now() - start) / duration, 1)
    show(progress)
    if (progress < 1) clock.frame(step)
  }
  clock.frame(step)
}

export const easeOut = (progress: number) => 1 - (1 - progress) ** 3
