import { useState } from 'react'
import { useListState } from '@/shared/lists/use-list-state'
import { NO_CONTEXT } from './price-preview'

/** Held by the page, so that filters, preview and selection survive a change of tab. */
export function useOverridesState() {
  const list = useListState({ filters: { search: '', category: 'all', rule: 'all' }, pageSize: 20 })
  const [context, setContext] = useState(NO_CONTEXT)
  const [isPreviewOpen, setPreviewOpen] = useState(false)
  const [viewCurrency, setViewCurrency] = useState<string | null>(null)
  const [selected, setSelected] = useState(new Set<string | number>())
  return {
    list,
    context,
    setContext,
    isPreviewOpen,
    setPreviewOpen,
    viewCurrency,
    setViewCurrency,
    selected,
    setSelected,
  }
}

export type OverridesState = ReturnType<typeof useOverridesState>
