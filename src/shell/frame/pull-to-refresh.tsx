/*
 * Draws a round indicator that follows a finger pulling the page down, and reloads the window when
 * a long enough pull is let go. The touch listeners sit on the document and keep the gesture in
 * variables of one effect, while two state values carry what has to be drawn. A touch counts from
 * its start only if pullsPage accepts its target, and the distance reached by the last move
 * decides at the end between springing back and reloading.
 */
import { RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { isNativeShell } from '@/foundation/runtime/shell-kind'
import { PULL_REFRESH_MAX_PX, PULL_REFRESH_THRESHOLD_PX } from '@/shared/navigation/landing'
import { cn } from '@/ui/cn'

const RELOAD_DELAY_MS = 150
/**
 * Has to match the size-[36px] class of the indicator. A pull of up to 36 leaves it at its resting
 * place, and one of 50 moves it down by 14.
 */
const SIZE_PX = 36

/** A finger that scrolls a dialog, the menu or a list inside the page back up must not cost what was typed. */
function pullsPage(target: EventTarget | null): boolean {
  // Climbs from the touched element until it meets the page. A box that is scrolled down ends the
  // climb with false, and so does running out of parents, as for a dialog outside the page.
  let box = target instanceof Element ? target : null
  while (box?.scrollTop === 0) {
    if (box.classList.contains('main-content')) return true
    box = box.parentElement
  }
  return false
}

function usePull() {
  const [pull, setPull] = useState(0)
  const [refreshing, setRefreshing] = useState(false)
  useEffect(() => {
    // Plain variables, as the listeners are attached once and would see the state of the first
    // render for good. A null start means that no pull is under way.
    let start: number | null = null
    let distance = 0
    let reloading = false
    const show = (pixels: number) => {
      distance = pixels
      setPull(pixels)
    }
    const isAtTop = () => document.querySelector('.main-content')?.scrollTop === 0
    const onStart = ({ touches, target }: TouchEvent) => {
      if (!reloading && pullsPage(target)) start = touches[0]?.clientY ?? null
    }
    const onMove = ({ touches }: TouchEvent) => {
      if (start === null) return
      // Once the page has scrolled, the gesture is over: the indicator goes back to 0 and later
      // moves are ignored until a new touch.
      if (!isAtTop()) start = null
      const travel = start === null ? 0 : (touches[0]?.clientY ?? start) - start
      // A travel of 100 shows as 50, and an upward one as 0.
      show(Math.min(PULL_REFRESH_MAX_PX, Math.max(0, travel * 0.5)))
    }
    const onEnd = () => {
      if (start === null) return
      start = null
      if (distance < PULL_REFRESH_THRESHOLD_PX) return show(0)
      // Never set back, so no new pull can begin in the time before the window reloads.
      reloading = true
      setRefreshing(true)
      show(PULL_REFRESH_THRESHOLD_PX)
      setTimeout(() => window.location.reload(), RELOAD_DELAY_MS)
    }
    const listeners = new AbortController()
    const options = { passive: true, signal: listeners.signal }
    document.addEventListener('touchstart', onStart, options)
    document.addEventListener('touchmove', onMove, options)
    document.addEventListener('touchend', onEnd, options)
    document.addEventListener('touchcancel', onEnd, options)
    return () => listeners.abort()
  }, [])
  return { pull, refreshing }
}

function Indicator() {
  const { pull, refreshing } = usePull()
  if (pull === 0 && !refreshing) return null
  // Reaches 1 at the threshold: halfway there the icon is half opaque and turned by 135 degrees,
  // and from 1 on it takes the brand colour.
  const share = pull / PULL_REFRESH_THRESHOLD_PX
  return (
    <div
      aria-hidden="true"
      className="pointer-events-none fixed left-1/2 z-45 grid size-[36px] -translate-x-1/2 place-items-center rounded-full bg-surface shadow-pop"
      style={{
        top: `calc(4rem + var(--safe-top) + ${Math.max(0, pull - SIZE_PX)}px)`,
        opacity: Math.min(1, share),
        transition: refreshing ? undefined : 'opacity 120ms',
      }}
    >
      <RefreshCw
        className={cn(
          'size-4',
          refreshing && 'animate-spin',
          refreshing || share >= 1 ? 'text-brand-600' : 'text-ink-faint',
        )}
        style={refreshing ? undefined : { rotate: `${share * 270}deg` }}
      />
    </div>
  )
}

/** Pulling a page down from its top reloads it, in the phone shell alone. */
export function PullToRefreshIndicator() {
  return isNativeShell() ? <Indicator /> : null
}
