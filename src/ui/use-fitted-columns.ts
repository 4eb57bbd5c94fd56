import { useEffect, useLayoutEffect } from 'react'

const STEPS = ['', 'columns', 'buttons']

/**
 * Marks a table's scroller with `data-tight` where its columns need more room than there is, so that no figure ends up
 * under the buttons: 'columns' leaves out what matters less, and 'buttons' also stacks these.
 */
function fitTable(scroller: HTMLElement, table: HTMLElement): void {
  // A page that got shorter meanwhile would scroll.
  table.style.height = `${table.offsetHeight}px`
  for (const step of STEPS) {
    if (step) scroller.dataset.tight = step
    else delete scroller.dataset.tight
    if (scroller.scrollWidth <= scroller.clientWidth) break
  }
  table.style.height = ''
}

/** Fits a table into its scroller again whenever either changes. */
export function useFittedColumns(scroller: HTMLElement | null, items: unknown): void {
  const table = scroller?.querySelector('table')
  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows have other widths.
  useLayoutEffect(() => {
    if (scroller && table) fitTable(scroller, table)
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
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
    }
  }, [scroller, table])
}
