const LOOK_AGAIN_MS = 30_000

/** For what a page that is left open shows by the time: it is told every half minute, and as soon as somebody looks at it. */
export function watchClock(onChange: () => void): () => void {
  const look = () => {
    if (!document.hidden) onChange()
  }
  const timer = setInterval(look, LOOK_AGAIN_MS)
  document.addEventListener('visibilitychange', look)
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', look)
  }
}
