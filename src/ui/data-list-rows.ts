import type { KeyboardEvent, MouseEvent } from 'react'
import type { ResponsiveDataListProps, SortOrder } from '@/ui/data-list-types'

const INTERACTIVE = 'a, button, input, select, textarea, label, [role="menuitem"]'

/** What a row needs to be opened by pointer and keyboard, without taking what is meant for the controls in it. */
export function rowProps<T>(row: T, onRowClick: ((row: T) => void) | undefined) {
  if (!onRowClick) return {}
  return {
    tabIndex: 0,
    onClick: (event: MouseEvent<HTMLElement>) => {
      const target = event.target instanceof Element ? event.target : null
      const control = target?.closest(INTERACTIVE)
      // React also reports clicks in menus and dialogs that the row opened, which are elsewhere in the DOM.
      if (!target || !event.currentTarget.contains(target) || control) return
      const selection = getSelection()
      // Text marked in the row, not in a search beside the list.
      if (selection?.type === 'Range' && selection.containsNode(event.currentTarget, true)) return
      onRowClick(row)
    },
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      if (event.target !== event.currentTarget) return
      if (event.key === 'Enter') onRowClick(row)
      const { nextElementSibling, previousElementSibling } = event.currentTarget
      const next = { ArrowDown: nextElementSibling, ArrowUp: previousElementSibling }[event.key]
      if (next instanceof HTMLElement && next.tabIndex === 0) {
        event.preventDefault()
        next.focus()
      }
    },
  }
}

export const stop = (event: MouseEvent) => event.stopPropagation()

export function useSelection<T>({ items, rowKey, selected, onSelectedChange }: ResponsiveDataListProps<T>) {
  if (!selected || !onSelectedChange) return null
  const chosenCount = items.filter((row) => selected.has(rowKey(row))).length
  const set = (rows: readonly T[], on: boolean) => {
    const next = new Set(selected)
    for (const row of rows) on ? next.add(rowKey(row)) : next.delete(rowKey(row))
    onSelectedChange(next)
  }
  return {
    all: chosenCount > 0 && chosenCount === items.length,
    some: chosenCount > 0 && chosenCount < items.length,
    has: (row: T) => selected.has(rowKey(row)),
    set,
  }
}

export const nextOrder = (key: string, sort: SortOrder | null | undefined): SortOrder => ({
  key,
  direction: sort?.key === key && sort.direction === 'ascending' ? 'descending' : 'ascending',
})
