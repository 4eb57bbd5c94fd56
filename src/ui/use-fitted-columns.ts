import { useEffect, useLayoutEffect, useRef } from 'react'
import { useIsPrinting } from './use-is-printing'

const STEPS = ['close', 'sparse', 'stacked']

function tightenColumns(scroller: HTMLElement): void {
  for (const step of STEPS) {
    if (scroller.scrollWidth <= scroller.clientWidth) break
    scroller.dataset[step] = ''
  }
}

/**
 * Marks a table's scroller where its columns need more room than there is, so that no figure ends up under the buttons:
 * `data-close` moves them closer together, `data-sparse` also leaves out what matters less, and `data-stacked` also puts
 * the buttons on top of each other.
 */
function fitTable(scroller: HTMLElement, table: HTMLElement): void {
  // A page that got shorter meanwhile would scroll.
  table.style.height = `${table.offsetHeight}px`
  for (const step of STEPS) delete scroller.dataset[step]
  tightenColumns(scroller)
  table.style.height = ''
}

/** Fits a table into its scroller again whenever either changes. */
export function useFittedColumns(scroller: HTMLElement | null, items: readonly unknown[]): void {
  const table = scroller?.querySelector('table')
  const isPrinting = useIsPrinting()
  const fittedItems = useRef<readonly unknown[]>([])
  useLayoutEffect(() => {
    if (!scroller || !table) return
    const { current } = fittedItems
    fittedItems.current = items
    // Many pages pass a new list of the same rows with every letter that is typed, and measuring is slow.
    if (items.length !== current.length || items.some((item, index) => item !== current[index]))
      fitTable(scroller, table)
  }, [scroller, table, items])
  useLayoutEffect(() => {
    if (!isPrinting || !scroller || !table) return
    // Paper is narrower than most windows, and can't be measured.
    for (const step of STEPS) scroller.dataset[step] = ''
    return () => fitTable(scroller, table)
  }, [isPrinting, scroller, table])
  useEffect(() => {
    if (!scroller || !table || typeof ResizeObserver === 'undefined') return
    let frame = 0
    let fittedWidth = 0
    const fitChange = () => {
      const { clientWidth, clientHeight, scrollHeight } = scroller
      // The rows of a long list come and go as it is scrolled. Its columns don't.
      if (clientWidth === fittedWidth && scrollHeight > clientHeight) tightenColumns(scroller)
      else fitTable(scroller, table)
      fittedWidth = clientWidth
    }
    // Resizing what is observed within its own callback is an error.
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(fitChange)
    })
    observer.observe(scroller)
    observer.observe(table)
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [scroller, table])
}
