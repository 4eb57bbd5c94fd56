import { useEffect, useState } from 'react'

/** Whether tabs are hidden beyond the right edge; a few pixels are a rounding error. */
const hasMore = (bar: HTMLElement) => bar.scrollLeft + bar.clientWidth < bar.scrollWidth - 4

/** How far the bar fades out where more tabs follow. */
const FADE = 48

/** A link can open a tab beyond the edge of a narrow bar. `scrollIntoView` would move the page as well. */
function reveal(bar: HTMLElement) {
  const tab = bar
    .querySelector('[aria-selected=true], [aria-pressed=true], [aria-current=page]')
    ?.getBoundingClientRect()
  if (!tab) return
  const { left, right } = bar.getBoundingClientRect()
  if (tab.right > right - FADE) bar.scrollLeft += tab.right - right + FADE
  else if (tab.left < left) bar.scrollLeft += tab.left - left
}

/** For a bar of tabs that may be wider than the screen: keeps the open one in view, and fades out where more follow. */
export function useFadingBar(openTab: string) {
  const [isCut, setIsCut] = useState(false)
  const [bar, setBar] = useState<HTMLElement | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is the open one then.
  useEffect(() => {
    if (!bar) return
    // Also when the labels get their font, which makes them wider.
    const observer = new ResizeObserver(() => {
      reveal(bar)
      setIsCut(hasMore(bar))
    })
    for (const element of [bar, ...bar.children]) observer.observe(element)
    return () => observer.disconnect()
  }, [bar, openTab])
  return {
    ref: setBar,
    onScroll: () => bar && setIsCut(hasMore(bar)),
    className: isCut
      ? '[scrollbar-width:none] overflow-x-auto mask-r-from-[calc(100%-3rem)]'
      : '[scrollbar-width:none] overflow-x-auto',
  }
}
