/*
 * Shows one store currency with its rate, its regions and the switch for all other regions, and
 * saves each change on its own. `CurrencyCard` treats the default currency apart: it gets no rate
 * panel, no region editing, no fallback switch and no removal. `RatePanel` shows the market rate
 * while auto-conversion is on and otherwise a field whose text is a local draft until it is
 * stored. Each mutation names `CURRENCY_KEYS` for invalidation, and the cards draw what they are
 * passed from the settings query.
 */
import { Plus, RefreshCw, Trash2 } from 'lucide-react'
import { Suspense, useState } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import type { StoreCurrency } from '@/foundation/money/store-currencies'
import { storeCurrencyService as service } from '@/foundation/money/store-currency-service'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { lazyPart } from '@/ui/lazy-part'
import { toastError } from '@/ui/toast'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { regionOptions } from '../pricing-queries'
import { CURRENCY_KEYS } from './currency-service'
import { readTypedRate } from './typed-rate'

/**
 * Imported on demand, as it is needed only once someone edits regions. It is rendered inside a
 * `Suspense` without a fallback, so nothing shows in its place during loading.
 */
const RegionEditor = lazyPart(() => import('./region-editor'))

/**
 * Shared by the card and its rate panel; the card passes all three on unchanged.
 */
interface CurrencyProps {
  currency: StoreCurrency
  base: string
  /** Whether the market rates are on their way. */
  isFetching: boolean
}

/**
 * What the field shows depends on the mode. On auto it is the market rate, or the stored rate if
 * there is none; on manual it is the draft, or the stored rate if nothing was typed. A stored
 * 129.5 shows as 129.5000, and a missing rate as 0.0000.
 */
function RatePanel({ currency, base, isFetching }: CurrencyProps) {
  // Saving a manual rate leaves this column alone, while a refresh writes it together with
  // `exchange_rate`. After a switch back to auto, `exchange_rate` may therefore still hold the
  // typed number until the next refresh, which is why the field prefers this one.
  const { id, auto_conversion_rate: marketRate } = currency
  const isAuto = currency.is_auto_conversion === true
  // Null means that nothing was typed, and the stored rate shows. An empty string is a draft too:
  // the field stays empty while the cashier of the moment retypes, instead of jumping back to the
  // stored rate.
  const [draft, setDraft] = useState<string | null>(null)
  // Changes only the flag. The manager notices that the set of automatic currencies has changed
  // and fetches rates if a currency joined it.
  const switchMode = useStoreMutation({
    mutationFn: (_, is_auto_conversion: boolean) => service.updateStoreCurrency(id, { is_auto_conversion }),
    invalidates: CURRENCY_KEYS,
    errorToast: { title: 'Failed to update conversion mode' },
  })
  // Both columns get the same number, so the rate in use and the manual override agree after a
  // save.
  const saveRate = useStoreMutation({
    mutationFn: (_, rate: number) =>
      service.updateStoreCurrency(id, { exchange_rate: rate, manual_rate_override: rate }),
    invalidates: CURRENCY_KEYS,
    successToast: 'Rate updated',
    errorToast: { title: 'Failed to update rate' },
    // Dropped only on success: after a failed save the typed text stays in the field for another
    // try.
    onSuccess: () => setDraft(null),
  })
  // Parsed anew on each render, so the error under the field follows the typing. It is shown in
  // manual mode only.
  const typed = draft === null ? null : readTypedRate(draft)
  // Runs on Enter and again on blur. Without a draft `typed` is null, so tabbing through the field
  // saves nothing; a draft without a usable rate, or with 0, isn't sent either. The pending check
  // keeps a blur right after Enter from sending the same rate twice.
  const commit = () => {
    if (typed?.rate && !saveRate.isPending) saveRate.mutate(typed.rate)
  }
  return (
    <div className="flex flex-col gap-3 rounded-lg bg-canvas p-3">
      <div className="flex items-center justify-between font-medium">
        Auto-Conversion
        <ToggleSwitch
          aria-label="Auto-Conversion"
          checked={isAuto}
          busy={switchMode.isPending}
          onCheckedChange={switchMode.mutate}
        />
      </div>
      <Field
        label={`Current Rate (1 ${base} =)`}
        aside={!isAuto && <Badge>Manual</Badge>}
        error={isAuto ? undefined : typed?.error}
        hint={
          isAuto &&
          (marketRate
            ? `Market average: 1 ${base} = ${marketRate.toFixed(4)} ${currency.currency_code}`
            : isFetching
              ? 'Fetching latest rate...'
              : 'No market rate found. Refresh the rates later, or switch this off and type one.')
        }
      >
        <Input
          {...useMarkedNumber({})}
          inputMode="decimal"
          autoComplete="off"
          placeholder="0.0000"
          disabled={isAuto}
          trailing={isAuto && <RefreshCw aria-hidden="true" className="size-4" />}
          value={
            (isAuto ? null : draft) ?? ((isAuto && marketRate) || currency.exchange_rate || 0).toFixed(4)
          }
          onValueChange={setDraft}
          onBlur={commit}
          onKeyDown={(event) => event.key === 'Enter' && commit()}
        />
      </Field>
    </div>
  )
}

/**
 * The region editor is mounted only while `isMapping` is true, so each opening starts with an
 * empty search.
 */
export function CurrencyCard({ currency, base, isFetching }: CurrencyProps) {
  const { currency_code: code } = currency
  // Either sign is enough. If the base is KES while the USD row still carries the flag, both cards
  // count as default and neither can be removed here.
  const isDefault = currency.is_default === true || code === base
  const timeZone = useStoreTimezone()
  const { confirm, dialog } = useConfirmDialog()
  const [isMapping, setMapping] = useState(false)
  const remove = useStoreMutation({
    mutationFn: () => service.deleteStoreCurrency(currency.id),
    invalidates: CURRENCY_KEYS,
    successToast: 'Currency removed',
    errorToast: { title: 'Failed to remove currency' },
  })
  // The service takes a code for the store, not a flag for this row: switching on sends this
  // card's code, switching off sends null.
  const setFallback = useStoreMutation({
    mutationFn: (storeId, isOn: boolean) => service.setFallbackCurrency(storeId, isOn ? code : null),
    invalidates: CURRENCY_KEYS,
    successToast: (_, isOn) =>
      isOn
        ? `${code} is now used for all other regions`
        : 'Cleared the other-regions currency (reverting to your default)',
    errorToast: { title: 'Failed to update the other-regions currency' },
  })
  // Deletes only after the cashier's yes in the dialog; `confirm` is awaited, and a refusal ends
  // here without a request.
  const askToRemove = async () => {
    // Checked here as well as on the disabled button, so that the rule doesn't hang on the button
    // alone.
    if (isDefault)
      return toastError('Cannot delete the default store currency. Change it in Store Settings first.')
    const message = `Shoppers no longer see prices in ${code}. Its rate and its regions are removed too.`
    if (
      await confirm({ title: 'Remove currency', message, confirmLabel: 'Remove', tone: 'danger', undo: null })
    )
      remove.mutate()
  }
  // Takes a list of currencies, hence the array of one. An empty result turns the button below
  // from Edit into Add Region.
  const regions = regionOptions([currency])
  const status = currency.is_active ? 'Active' : 'Inactive'

  return (
    <section
      aria-label={code}
      className="flex flex-col gap-4 rounded-xl border border-line bg-surface p-4 text-sm"
    >
      <div className="flex items-center gap-3">
        <span className="grid size-10 shrink-0 place-items-center rounded-full bg-brand-50 font-semibold text-brand-700">
          {currency.currency_symbol || code}
        </span>
        <div className="min-w-0 flex-1">
          <h3 className="flex flex-wrap items-center gap-x-2 font-semibold">
            {currency.currency_name ?? code}
            {isDefault && <Badge tone="brand">Default</Badge>}
            {currency.is_fallback && <Badge>Other regions</Badge>}
          </h3>
          <p className="text-ink-faint text-xs">{code}</p>
        </div>
        <IconButton
          label={isDefault ? 'Cannot delete default currency' : 'Delete currency'}
          icon={<Trash2 />}
          disabled={isDefault}
          onClick={askToRemove}
        />
      </div>
      {!isDefault && <RatePanel currency={currency} base={base} isFetching={isFetching} />}
      <div className="flex flex-wrap items-center gap-1.5">
        <h4 className="w-full font-medium">Mapped Regions</h4>
        {isDefault ? (
          <div className="rounded-lg bg-canvas p-3">
            <p className="font-medium">Default Store Currency</p>
            <p className="text-ink-soft">
              Used globally by default for all regions where no specific currency is mapped.
            </p>
          </div>
        ) : (
          <>
            {regions.map(({ name, displayName }) => (
              <Badge key={displayName}>{name}</Badge>
            ))}
            <Button size="sm" icon={regions.length === 0 && <Plus />} onClick={() => setMapping(true)}>
              {regions.length > 0 ? 'Edit' : 'Add Region'}
            </Button>
          </>
        )}
      </div>
      {!isDefault && (
        <div className="flex items-start justify-between gap-3">
          <div>
            <p className="font-medium">Use for all other regions</p>
            <p className="text-ink-faint text-xs">
              Shown to shoppers outside your mapped regions (instead of your default currency).
            </p>
          </div>
          <ToggleSwitch
            aria-label="Use for all other regions"
            checked={currency.is_fallback === true}
            busy={setFallback.isPending}
            onCheckedChange={setFallback.mutate}
          />
        </div>
      )}
      <div className="flex items-center justify-between gap-2 border-line-soft border-t pt-3 text-ink-faint text-xs">
        {`Last synced: ${currency.updated_at ? formatStoreDateTime(currency.updated_at, timeZone) : '—'}`}
        <StatusBadge tone={currency.is_active ? 'success' : 'neutral'}>
          {currency.is_default ? 'Store Default' : status}
        </StatusBadge>
      </div>
      {isMapping && (
        <Suspense>
          <RegionEditor currency={currency} onClose={() => setMapping(false)} />
        </Suspense>
      )}
      {dialog}
    </section>
  )
}
