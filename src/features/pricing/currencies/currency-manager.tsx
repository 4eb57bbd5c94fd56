/*
 * Loads the store's currencies with their base, shows a card for each and keeps the market rates
 * fresh. Rates are fetched in two ways through the same `refreshRates`: by the button, which
 * reports its outcome in a toast, and by an effect, which stays silent. The effect waits for the
 * settings query, since that tells which currencies are on auto-conversion.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Spinner } from '@/ui/spinner'
import { AddCurrencyDialog } from './add-currency-dialog'
import { CurrencyCard } from './currency-card'
import { CURRENCY_KEYS, currencySettingsQuery, refreshRates } from './currency-service'

export function CurrencyManager({ storeId }: { storeId: string }) {
  const query = useQuery(currencySettingsQuery(storeId))
  const [isAdding, setAdding] = useState(false)
  // Guards only the automatic refresh below, which would otherwise write rates just because
  // someone opened the tab.
  const mayChange = usePermissions().mayDo('change_currencies')
  const refresh = useStoreMutation({
    mutationFn: refreshRates,
    invalidates: CURRENCY_KEYS,
    // The order matters: without automatic currencies `updated` is 0 as well, and the second
    // message would blame the rates. With three automatic currencies and rates for two of them, it
    // says 2.
    successToast: ({ automatic, updated }) => {
      if (automatic === 0) return { variant: 'info', title: 'No currencies with auto-conversion enabled' }
      if (updated === 0)
        return { variant: 'warning', title: 'No exchange rates available for your currencies' }
      return `Updated ${updated} exchange rate(s)`
    },
    errorToast: { title: 'Failed to refresh rates' },
  })
  // A mutation of its own, so that the button isn't busy for a refresh nobody asked for, and a
  // failure goes to the console instead of a toast. The cards show either one as fetching.
  const { mutate: refreshQuietly, isPending: isFetching } = useStoreMutation({
    mutationFn: refreshRates,
    invalidates: CURRENCY_KEYS,
    errorToast: false,
    onError: (error) => console.error('[CurrencyManager] Error fetching rates:', error),
  })
  // Joined into a string because effects compare by identity: a reread list is a new array, and
  // each refresh would start the next. Undefined while loading and empty without automatic
  // currencies, and neither starts a refresh.
  const automaticIds = query.data?.currencies
    .flatMap((one) => (one.is_auto_conversion && !one.is_default ? [one.id] : []))
    .join()
  // Runs once the settings are there, and again when the set of ids changes: for example after a
  // currency was added, which starts on auto-conversion, or after a card was switched over.
  useEffect(() => {
    if (automaticIds && mayChange) refreshQuietly()
  }, [automaticIds, mayChange, refreshQuietly])

  return (
    <QueryState
      query={query}
      errorTitle="Failed to load currency settings"
      loading={
        <p className="flex items-center justify-center gap-2 py-12 text-ink-soft text-sm">
          <Spinner />
          Loading currency configurations...
        </p>
      }
    >
      {({ currencies, base }) => (
        <div className="flex flex-col gap-4">
          <Notice title="Multi-Currency Management">
            Configure currencies for different geographic regions. Set manual rates or enable auto-conversion
            using market data, which is fetched every day and whenever this tab is opened. The built-in
            storefront shows every price in KES and doesn’t know where a shopper is.
          </Notice>
          <div className="flex flex-wrap items-center gap-2">
            <h2 className="mr-auto font-semibold">Configured Currencies</h2>
            <Button icon={<RefreshCw />} busy={refresh.isPending} onClick={() => refresh.mutate()}>
              Refresh Rates
            </Button>
            <Button variant="primary" icon={<Plus />} onClick={() => setAdding(true)}>
              Add Currency
            </Button>
          </div>
          <div className="grid items-start gap-4 md:grid-cols-2 xl:grid-cols-3">
            {currencies.map((currency) => (
              <CurrencyCard
                key={currency.id}
                currency={currency}
                base={base}
                isFetching={isFetching || refresh.isPending}
              />
            ))}
          </div>
          <AddCurrencyDialog
            open={isAdding}
            currencies={currencies}
            base={base}
            onClose={() => setAdding(false)}
          />
        </div>
      )}
    </QueryState>
  )
}
