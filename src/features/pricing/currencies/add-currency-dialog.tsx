/*
 * Lists the currencies that match the typed text and adds the clicked one to the store. A click
 * goes through `choose`, which turns away a code the store already has and otherwise hands the
 * entry and the base currency to `addCurrency`. That looks up a rate, creates the row and answers
 * whether it found one, which decides between the plain and the warning toast.
 */
import { Coins } from 'lucide-react'
import { useState } from 'react'
import { type ListedCurrency, SORTED_CURRENCY_LIST } from '@/foundation/money/currency-list'
import type { StoreCurrency } from '@/foundation/money/store-currencies'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { Dialog } from '@/ui/dialog'
import { matchesSearch } from '@/ui/matches-search'
import { Notice } from '@/ui/notice'
import { SearchField } from '@/ui/search-field'
import { toastError } from '@/ui/toast'
import { addCurrency, CURRENCY_KEYS } from './currency-service'

/**
 * `currencies` are the rows the store already has, needed here only to refuse duplicates. New
 * rates are quoted against `base`: 1 `base` = rate.
 */
interface AddCurrencyDialogProps {
  open: boolean
  currencies: StoreCurrency[]
  base: string
  onClose: () => void
}

export function AddCurrencyDialog({ open, currencies, base, onClose }: AddCurrencyDialogProps) {
  // The manager keeps this component mounted while it is closed, so the last search is still there
  // when it opens again.
  const [search, setSearch] = useState('')
  const add = useStoreMutation({
    mutationFn: addCurrency,
    invalidates: CURRENCY_KEYS,
    // `hasRate` is false when the rates lack the code or give 0 for it. The row exists by then in
    // either case.
    successToast: (hasRate, { entry: { code } }) =>
      hasRate
        ? `Added ${code}`
        : {
            variant: 'warning',
            title: `Added ${code}`,
            description:
              'No exchange rate was found, so it has none yet. Switch off Auto-Conversion to enter your own.',
          },
    errorToast: { title: 'Failed to add currency' },
    onClose,
  })
  // Has to stay below the hooks: React needs the same hooks in the same order on every render,
  // open or closed.
  if (!open) return null

  const choose = (entry: ListedCurrency) =>
    currencies.some((one) => one.currency_code === entry.code)
      ? toastError(`${entry.code} is already added`)
      : add.mutate({ entry, base })
  const matches = SORTED_CURRENCY_LIST.filter(({ name, code }) => matchesSearch([name, code], search))
  return (
    <Dialog title="Add Global Currency" onClose={onClose} bodyClassName="flex flex-col gap-3 text-sm">
      <SearchField
        label="Search currencies"
        className="w-full"
        placeholder="Search currencies (name or code)..."
        value={search}
        onValueChange={setSearch}
      />
      <Notice>
        <strong>{base}</strong> is your default store currency (configured in Settings → General) and is
        automatically included.
      </Notice>
      <div className="h-80 overflow-y-auto">
        {matches.map((entry) => (
          <button
            key={entry.code}
            type="button"
            disabled={add.isPending}
            className="flex min-h-11 w-full cursor-pointer items-center gap-3 rounded-lg px-2 text-left hover:bg-canvas disabled:opacity-60"
            onClick={() => choose(entry)}
          >
            <Coins aria-hidden="true" className="size-4 text-ink-faint" />
            <span className="flex-1 font-medium">{entry.name}</span>
            <span className="text-ink-soft">{`${entry.code} • ${entry.symbol}`}</span>
          </button>
        ))}
        {matches.length === 0 && (
          <p className="py-8 text-center text-ink-soft">No currencies found matching your search.</p>
        )}
      </div>
    </Dialog>
  )
}
