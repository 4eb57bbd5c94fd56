/*
 * Shows what can lower the price of a sale, either as lists to choose from or as fields that take
 * a code. The panel keeps no choice of its own: a click or a code goes out through the setters and
 * lookups of `offers`, and what came of it returns in `offers.chosen` and `totals`. Selected and
 * applied are therefore two things here, and the gap between them is shown to the cashier. Manual
 * entry is looked at before `isSettled`, so codes can be entered while the lists are still
 * loading.
 */
import { type FormEvent, useEffect, useId, useRef } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import type { CheckoutTotals } from '@/services/checkout/totals'
import { promotionFigure } from '@/services/marketing/promotion-rules'
import type { Promotion } from '@/services/marketing/promotions-service'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import { Select } from '@/ui/select'
import { Skeleton } from '@/ui/skeleton'
import { useScannerEnter } from '@/ui/use-scanner-enter'
import { cardUsesLeft, type Offers, tooLittleBudget } from './use-offers'

/**
 * Two types have a fixed name, and the rest fall through to `promotionFigure`. A type of 'bogo'
 * gives "BOGO" and never reaches the formatter, while a missing type becomes '', which is no key
 * of the object, and so gets its figure.
 */
const worthOf = (promotion: Promotion, formatPrice: (amount: number) => string) =>
  ({ bundle: 'Bundle Deal', bogo: 'BOGO' })[promotion.type ?? ''] ?? promotionFigure(promotion, formatPrice)

/**
 * It is joined straight to the end of a label, hence the space it begins with.
 */
const CROWDED_OUT = ' (not applied: another offer counts the same products)'

/**
 * `selected` may hold ids that are not in `offers`. Toggling one offer keeps them, but "All" and
 * "None" replace the whole selection and drop them.
 */
interface OfferChoiceProps {
  title: string
  offers: { id: string; label: string }[]
  selected: readonly string[]
  /**
   * Receives the complete new selection, not the one id that was toggled.
   */
  onChange: (ids: string[]) => void
}

/** A group of offers, each with its own toggle. */
function OfferChoice({ title, offers, selected, onChange }: OfferChoiceProps) {
  // The hook stands above the early return because hooks have to run in the same order on each
  // render, also when the list is empty.
  const titleId = useId()
  // Without offers the title and the two buttons go as well, so an empty group leaves no trace in
  // the panel.
  if (!offers.length) return null
  return (
    <section aria-labelledby={titleId}>
      <div className="flex items-center justify-between gap-3">
        <h3 id={titleId} className="font-medium text-ink text-sm">
          {title}
        </h3>
        <span className="flex gap-1">
          <Button size="sm" variant="ghost" onClick={() => onChange(offers.map(({ id }) => id))}>
            All
          </Button>
          <Button size="sm" variant="ghost" onClick={() => onChange([])}>
            None
          </Button>
        </span>
      </div>
      <ul>
        {offers.map(({ id, label }) => (
          <li key={id}>
            <Checkbox
              className="w-full py-1"
              label={label}
              checked={selected.includes(id)}
              onCheckedChange={(on) =>
                onChange(on ? [...selected, id] : selected.filter((other) => other !== id))
              }
            />
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Apart from the label and the focus, the props come from one lookup object of `offers`, which is
 * spread into the row. A renamed prop has to be renamed there too.
 */
interface CodeRowProps {
  label: string
  autoFocus?: boolean
  code: string
  /**
   * Turning true takes the focus out of the field.
   */
  isFound: boolean
  onChange: (code: string) => void
  /**
   * It gets no code passed to it: the owner already has it from `onChange`.
   */
  onApply: () => void
}

function CodeRow({ label, autoFocus, code, isFound, onChange, onApply }: CodeRowProps) {
  const field = useRef<HTMLInputElement>(null)
  const onKeyDown = useScannerEnter({ submits: true })
  // This runs when `isFound` changes and once on mounting, so a row that appears with its code
  // already found gives up the focus at once. A second code found while `isFound` stays true does
  // not blur the field again.
  useEffect(() => {
    // The next code that is scanned is a product's.
    if (isFound) field.current?.blur()
  }, [isFound])
  // Enter and the Apply button both arrive here, as a submit of the row's own form.
  function apply(event: FormEvent) {
    // Without this the browser would submit the form itself and reload the page, and the cart view
    // with it.
    event.preventDefault()
    // If this one can't be used, the next that is scanned takes its place.
    field.current?.select()
    onApply()
  }
  return (
    <form onSubmit={apply} className="flex gap-2">
      <Input
        ref={field}
        data-code
        onKeyDown={onKeyDown}
        autoFocus={autoFocus}
        aria-label={label}
        placeholder={label}
        autoComplete="off"
        value={code}
        onValueChange={onChange}
      />
      <Button type="submit">Apply</Button>
    </form>
  )
}

interface CheckoutOffersPanelProps {
  offers: Offers
  totals: CheckoutTotals
  /** A payment is in progress, so the offers can't be changed. */
  disabled: boolean
}

/**
 * The four kinds of offer follow two patterns: a gift card and a reward are single choices in a
 * select, promotions and campaigns are sets of ids.
 */
export function CheckoutOffersPanel({ offers, totals, disabled }: CheckoutOffersPanelProps) {
  const { formatPrice } = useCurrency()
  const { eligibleOffers: found, chosen, showManualEntry } = offers
  const { giftCard, automationRule, appliedPromotions, appliedCampaigns } = chosen
  // A chosen card may be absent from the cards that were found. It is added then, so that the
  // select has an option for its own value. With A and B found, choosing C lists A, B and C, while
  // choosing B adds nothing and no card appears twice.
  const cards = giftCard && !found.giftCards.some(({ id }) => id === giftCard.id) ? [giftCard] : []
  const giftCards = [...found.giftCards, ...cards]
  // True for a promotion that is ticked but did not make it into the applied ones. With p1 and p2
  // selected and only p1 applied, p2 gets the remark and stays ticked.
  const crowdedOut = ({ id }: Promotion) =>
    offers.selectedPromotions.includes(id) && !appliedPromotions.some((applied) => applied.id === id)
  // Campaigns that are short of budget don't count here. They are tested apart at the end, where
  // their own lines take the place of the "no offers" text.
  const isEmpty =
    !giftCards.length && !found.promotions.length && !found.campaigns.length && !found.automationRules.length
  // Null means there is no verdict on the card, which is not the same as false. Testing for it
  // first keeps a card without a verdict from being framed in red.
  const judgement =
    totals.giftCardValid === null
      ? 'border-line-soft'
      : totals.giftCardValid
        ? 'border-success-line bg-success-surface'
        : 'border-danger-line bg-danger-surface'

  // With one use left, a balance of 50 and a discount of 30, the 20 that remain can't be spent
  // later, so the warning shows. A card that is used up exactly gives no warning.
  const lastUse = giftCard && cardUsesLeft(giftCard) === 1 && giftCard.balance > totals.giftCardDiscount && (
    <p className="mt-2 text-warning-ink text-xs">
      This is the card’s last use: what it doesn’t pay now is lost.
    </p>
  )

  // Until there is a verdict the gift card heading shows a balance, that of the chosen card or
  // else of the first one listed; afterwards it shows the discount. A card of 50 that pays 30 goes
  // from 50 to 30. In both selects 'none' stands for no choice: it matches no id, so the search
  // finds nothing and the setter receives null.
  return (
    <fieldset disabled={disabled} className="flex min-w-0 flex-col gap-4 disabled:opacity-60">
      <div className="flex items-center justify-between gap-3">
        <h2 className="font-semibold text-ink">Available Offers</h2>
        <Button size="sm" onClick={() => offers.setShowManualEntry(!showManualEntry)}>
          {showManualEntry ? 'Show offers' : 'Enter a code'}
        </Button>
      </div>
      {showManualEntry ? (
        <div className="flex flex-col gap-2">
          <CodeRow label="Gift card code" autoFocus {...offers.giftCardLookup} />
          {lastUse}
          <CodeRow label="Promotion code" {...offers.promotionLookup} />
          <CodeRow label="Campaign code" {...offers.campaignLookup} />
        </div>
      ) : !offers.isSettled ? (
        <Skeleton className="h-5 w-2/3" />
      ) : (
        <>
          {giftCards.length > 0 && (
            <section className={cn('rounded-lg border p-3', judgement)}>
              <h3 className="mb-2 font-medium text-ink text-sm">
                {`Gift Card Available: ${formatPrice(
                  totals.giftCardValid === null
                    ? ((giftCard ?? giftCards[0])?.balance ?? 0)
                    : totals.giftCardDiscount,
                )}`}
              </h3>
              <Select
                aria-label="Gift card"
                // It keeps the focus, and the cashier may scan one thing more.
                data-scanner-input="true"
                value={giftCard?.id ?? 'none'}
                options={[
                  { value: 'none', label: 'None' },
                  ...giftCards.map(({ id, code, balance }) => ({
                    value: id,
                    label: `${code} - ${formatPrice(balance)}`,
                  })),
                ]}
                onValueChange={(id) => offers.setGiftCard(giftCards.find((card) => card.id === id) ?? null)}
              />
              {lastUse}
              {totals.giftCardValid === false && totals.giftCardReason && (
                <p className="mt-2 text-danger-ink text-xs">{totals.giftCardReason}</p>
              )}
            </section>
          )}
          <OfferChoice
            title={`Available Promotions (${appliedPromotions.length} applied)`}
            offers={found.promotions.map((one) => ({
              id: one.id,
              label: `${one.name} - ${worthOf(one, formatPrice)}${crowdedOut(one) ? CROWDED_OUT : ''}`,
            }))}
            selected={offers.selectedPromotions}
            onChange={offers.setSelectedPromotions}
          />
          <OfferChoice
            title={`Available Campaigns (${appliedCampaigns.length} applied)`}
            offers={found.campaigns.map(({ id, name, type }) => ({ id, label: `${name} - ${type}` }))}
            selected={offers.selectedCampaigns}
            onChange={offers.setSelectedCampaigns}
          />
          {found.automationRules.length > 0 && (
            <section>
              <h3 className="mb-2 font-medium text-ink text-sm">
                {`Reward Earned: ${formatPrice(automationRule?.reward ?? 0)}`}
              </h3>
              <Select
                aria-label="Reward"
                data-scanner-input="true"
                value={automationRule?.id ?? 'none'}
                options={[
                  { value: 'none', label: 'None' },
                  ...found.automationRules.map(({ id, name, reward }) => ({
                    value: id,
                    label: `${name} - ${formatPrice(reward)}`,
                  })),
                ]}
                onValueChange={(id) =>
                  offers.setAutomationRule(found.automationRules.find((rule) => rule.id === id) ?? null)
                }
              />
            </section>
          )}
          {found.shortCampaigns.map(({ id, name }) => (
            <p key={id} className="text-ink-soft">
              {tooLittleBudget(name)}
            </p>
          ))}
          {isEmpty && !found.shortCampaigns.length && !offers.offersFailed && (
            <p className="text-ink-soft">
              No eligible offers found. Try manual entry or increase cart value.
            </p>
          )}
        </>
      )}
    </fieldset>
  )
}
