import { useEffect, useLayoutEffect, useRef } from 'react'

const STEPS = ['close', 'sparse', 'stacked']

/**
 * Marks a table's scroller where its columns need more room than there is, so that no figure ends up under the buttons:
 * `data-close` moves them closer together, `data-sparse` also leaves out what matters less, and `data-stacked` also puts
 * the buttons on top of each other.
 */
function fitTable(scroller: HTMLElement, table: HTMLElement): void {
  // A page that got shorter meanwhile would scroll.
  table.style.height = `${table.offsetHeight}px`
  for (const step of STEPS) delete scroller.dataset[step]
  for (const step of STEPS) {
    if (scroller.scrollWidth <= scroller.clientWidth) break
    scroller.dataset[step] = ''
  }
  table.style.height = ''
}

/** Fits a table into its scroller again whenever either changes. */
export function useFittedColumns(scroller: HTMLElement | null, items: readonly unknown[]): void {
  const table = scroller?.querySelector('table')
  const fittedItems = useRef<readonly unknown[]>([])
  useLayoutEffect(() => {
    if (!scroller || !table) return
    const { current } = fittedItems
    fittedItems.current = items
    // Many pages pass a new list of the same rows with every letter that is typed, and measuring is slow.
    if (items.length !== current.length || items.some((item, index) => item !== current[index]))
      fitTable(scroller, table)
  }, [scroller, table, items])
  useEffect(() => {
    if (!scroller || !table || typeof ResizeObserver === 'undefined') return
    let frame = 0
    // Resizing what is observed within its own callback is an error.
    const observer = new ResizeObserver(() => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => fitTable(scroller, table))
    })
    observer.observe(scroller)
    observer.observe(table)
    // Paper is narrower than most windows, and can't be measured.
    const fitPaper = () => {
      for (const step of STEPS) scroller.dataset[step] = ''
    }
    const fitWindow = () => fitTable(scroller, table)
    addEventListener('beforeprint', fitPaper)
    addEventListener('afterprint', fitWindow)
    return () => {
      removeEventListener('beforeprint', fitPaper)
      removeEventListener('afterprint', fitWindow)
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [scroller, table])
}
