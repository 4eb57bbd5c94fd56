/*
 * Shows campaign performance for one ad platform as a list that adapts to the screen width. The
 * query runs only for a connected account, and its result supplies both the rows and the currency
 * in which every amount is written.
 */
import { useQuery } from '@tanstack/react-query'
import { getCurrencySymbol } from '@/foundation/money/currencies'
import { formatMoney } from '@/foundation/money/money'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import type { AdPlatform } from './ad-platform'
import { performanceQuery } from './ads-service'

export function AnalyticsTab({ platform, connected }: { platform: AdPlatform; connected: boolean }) {
  // The hook has to run before the early return below, because React needs the same hooks on every
  // render. Turning the query off with enabled is what keeps an unconnected account from being
  // asked for figures.
  const performance = useQuery({ ...performanceQuery(platform, useStoreId()), enabled: connected })
  if (!connected) return <EmptyState title={`Connect ${platform.company} Ads to see campaign performance.`} />
  // USD stands in until the data arrives, or when the result names no currency. The code is
  // displayed beside the symbol, which tells apart currencies that share one.
  const code = performance.data?.currency ?? 'USD'
  const money = (amount: number) =>
    formatMoney(amount, { code, symbol: getCurrencySymbol(code) }, { showCode: true })
  return (
    <QueryState query={performance}>
      {({ results }) => (
        <ResponsiveDataList
          label="Campaigns"
          items={results}
          rowKey={(row) => row.key}
          primary={(row) => row.name}
          trailing={(row) => money(row.spend)}
          empty={<EmptyState title="No spend in this window." />}
          columns={[
            { key: 'name', header: 'Campaign', mobile: 'hidden', cell: (row) => row.name },
            {
              key: 'spend',
              header: 'Spend',
              numeric: true,
              mobile: 'hidden',
              cell: (row) => money(row.spend),
            },
            { key: 'clicks', header: 'Clicks', numeric: true, cell: (row) => row.clicks },
            {
              key: 'conversions',
              header: platform.conversionsHeader,
              numeric: true,
              // Conversions may be fractional, so they are rounded for display: 2.4 shows as 2 and
              // 2.5 as 3.
              cell: (row) => Math.round(row.conversions),
            },
            { key: 'value', header: 'Value', numeric: true, cell: (row) => money(row.value) },
          ]}
        />
      )}
    </QueryState>
  )
}
