/*
 * Ranks stores by sales in a bar chart. The deployment's mode and the operator's choice settle a
 * scope, which selects both the ranking to fetch and the texts around it. The currencies found in
 * the result then decide how amounts and store names are written.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { formatAmount } from '@/foundation/money/format-amount'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { Chart } from '@/ui/chart'
import { FailedState } from '@/ui/failed-state'
import { formatFigure } from '../statistics/format-figure'
import { type SalesScope, topStoresQuery } from '../statistics/statistics-service'
import { ViewAllLink } from './view-all-link'

const SALES_SCOPE_OPTIONS = [
  {
    value: 'marketplace',
    label: 'Marketplace only',
    caption: 'Paid sales through this marketplace, all-time',
    empty: 'No paid marketplace orders yet',
  },
  {
    value: 'external',
    label: 'Their own storefronts only',
    caption: "Paid sales through merchants' own storefronts, all-time",
    empty: 'No paid orders on merchants’ own storefronts yet',
  },
  {
    value: 'all',
    label: 'All sales',
    caption: 'Paid sales across every channel, all-time',
    empty: 'No paid orders yet',
  },
] as const

/**
 * Kept out of the selectable options because supplier mode always uses it and shows no selector.
 */
const WHOLESALE = {
  value: 'wholesale',
  label: 'Wholesale',
  caption: 'Purchase orders that were not cancelled, all-time',
  empty: 'No purchase orders yet',
} as const

export function TopStoresChart() {
  const { mode } = useDeploymentConfig()
  const isWholesale = mode === 'supplier'
  // Without a marketplace, stores sell on their own storefronts alone.
  const [chosen, setScope] = useState<SalesScope>(mode === 'marketplace' ? 'marketplace' : 'all')
  // In supplier mode the chosen state is ignored, so its starting value has no effect there.
  const scope = isWholesale ? WHOLESALE.value : chosen
  // The empty default lets the currency and row code below run before any data has arrived.
  const { data = [], isPending, error, refetch } = useQuery(topStoresQuery(scope))
  const option = isWholesale
    ? WHOLESALE
    : (SALES_SCOPE_OPTIONS.find(({ value }) => value === scope) ?? SALES_SCOPE_OPTIONS[0])
  // The set drops repeats: KES, KES, USD gives the currency KES and the others [USD], so the
  // ranking is mixed. No rows give null and no others.
  const [currency = null, ...others] = new Set(data.map((store) => store.currency))
  const isMixed = others.length > 0
  // When mixed, each store's name carries its currency and amounts become plain rounded figures,
  // since one currency sign would be wrong for some bars.
  return (
    <Chart
      title={`Top 5 stores by ${scope === 'all' ? 'GMV' : `${option.label.toLowerCase()} GMV`}`}
      description={isMixed ? `${option.caption}. Each in its own currency, unconverted.` : option.caption}
      actions={
        <>
          {!isWholesale && (
            <ChoiceSelect
              label="Which sales to rank by"
              options={SALES_SCOPE_OPTIONS}
              value={chosen}
              onValueChange={setScope}
            />
          )}
          <ViewAllLink to="/super/merchants" capability="merchant_admin" />
        </>
      }
      kind="horizontal-bar"
      rows={data.map((store) =>
        isMixed ? { ...store, store_name: `${store.store_name} (${store.currency})` } : store,
      )}
      category="store_name"
      series={[{ key: 'gmv', label: 'GMV' }]}
      format={(amount) => (isMixed ? formatFigure(Math.round(amount)) : formatAmount(amount, currency, 0))}
      loading={isPending}
      empty={option.empty}
      failure={
        error && <FailedState title="Failed to load ranking" error={error} onRetry={() => void refetch()} />
      }
    />
  )
}
