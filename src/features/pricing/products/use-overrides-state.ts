/*
 * Keeps the view state of a product pricing page and works out which rule sets each product's
 * shown price. The state hook holds list filters, preview context, currency and selection, and its
 * return type is what the second hook reads. That hook narrows the rules once per render, then
 * returns a plain function that can be called for each row.
 */
import { useState } from 'react'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { PricingRule } from '@/services/pricing/pricing-rules'
import { useListState } from '@/shared/lists/use-list-state'
import type { PricingChoices } from '../pricing-queries'
import { inBaseCurrency, NO_CONTEXT, priceUnder, rulesFor, winnerOf } from './price-preview'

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

/** Finds the rule behind the price that the page shows for a product. */
export function useShownRule(rules: PricingRule[], choices: PricingChoices, state: OverridesState) {
  const currency = state.viewCurrency ?? choices.baseCurrency
  // Leaves out a rule that can't be expressed in the base currency, as its price couldn't be
  // compared with the others.
  const inForce = rulesFor(rules, state.context, currency, useStoreTimezone()).filter((rule) =>
    inBaseCurrency(rule, choices),
  )
  return (product: Parameters<typeof winnerOf>[1] & Parameters<typeof priceUnder>[0]) =>
    winnerOf(inForce, product, (rule) => priceUnder(product, inBaseCurrency(rule, choices)))
}
