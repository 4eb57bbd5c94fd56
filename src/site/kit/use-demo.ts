import { useEffect, useRef } from 'react'
import { usePrefersReducedMotion } from './use-prefers-reduced-motion'

/** The timers of one run of a demonstration; all are cancelled together. */
export interface DemoClock {
  /** The visitor prefers reduced motion: show a still state and start no loop. */
  reduced: boolean
  after: (ms: number, step: () => void) => void
  every: (ms: number, step: () => void) => void
  /** Asks for one animation frame. */
  frame: (step: (now: number) => void) => void
  onStop: (cleanUp: () => void) => void
}

export function createDemoClock(reduced: boolean) {
  const pending = new Set<() => void>()
  /** Steps that came due during a pause. */
  let pausedSteps: (() => void)[] = []
  let paused = false
  let stopped = false
  const take = (step: () => void) => void (paused ? pausedSteps.push(step) : step())
  const clock: DemoClock = {
    reduced,
    after(ms, step) {
      if (stopped) return
      const cancel = () => clearTimeout(timer)
      const timer = setTimeout(() => {
        pending.delete(cancel)
        take(step)
      }, ms)
      pending.add(cancel)
    },
    every(ms, step) {
      if (stopped) return
      const timer = setInterval(() => paused || step(), ms)
      pending.add(() => clearInterval(timer))
    },
    frame(step) {
      if (stopped) return
      const cancel = () => cancelAnimationFrame(request)
      const request = requestAnimationFrame((now) => {
        pending.delete(cancel)
        take(() => step(now))
      })
      pending.add(cancel)
    },
    onStop: (cleanUp) => void pending.add(cleanUp),
  }
  return {
    ...clock,
    pause() {
      paused = true
    },
    resume() {
      paused = false
      const due = pausedSteps
      pausedSteps = []
      for (const step of due) step()
    },
    stop() {
      stopped = true
      pausedSteps = []
      for (const cancel of pending) cancel()
      pending.clear()
    },
  }
}

/**
 * Starts a demonstration when its element first comes into view, and pauses it outside; a still one is there at once.
 * Returns what ends it.
 */
export function runInView<Root extends Element>(
  root: Root,
  reduced: boolean,
  run: (root: Root, clock: DemoClock) => void,
): () => void {
  const clock = createDemoClock(reduced)
  if (reduced) {
    run(root, clock)
    return clock.stop
  }
  let started = false
  const observer = new IntersectionObserver((entries) => {
    if (!entries.at(-1)?.isIntersecting) return clock.pause()
    clock.resume()
    if (!started) run(root, clock)
    started = true
  })
  observer.observe(root)
  return () => {
    observer.disconnect()
    clock.stop()
  }
}

/**
 * Runs a demonstration on the element that gets the returned ref, while it is in view. It writes to the DOM directly, so
 * its ticks render nothing. It stops on unmount and restarts when the motion preference changes. Declare `run` at module level.
 */
export function useDemo<Root extends Element = HTMLDivElement>(run: (root: Root, clock: DemoClock) => void) {
  const ref = useRef<Root>(null)
  const prefersReducedMotion = usePrefersReducedMotion()
  useEffect(() => {
    return ref.current ? runInView(ref.current, prefersReducedMotion, run) : undefined
  }, [run, prefersReducedMotion])
  return ref
}
