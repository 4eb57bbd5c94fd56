/*
 * Draws the controls around the product price list: the toolbar with its filters, the panel that
 * picks a shopper to preview, and the bar that puts selected products under a rule. Filters,
 * preview context, view currency and selection all live in the shared `state`, so the controls
 * hold nothing themselves and affect each other only through it. The toolbar, for example, offers
 * other rules once the panel has set a context. Only the assignment bar saves anything, and it
 * empties the selection when the save succeeds.
 */
import { Eye } from 'lucide-react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { RFM_SEGMENT_NAMES } from '@/services/customers/rfm-segments'
import { byPriority, type PricingRule, priorityOf } from '@/services/pricing/pricing-rules'
import { PricingService } from '@/services/pricing/pricing-service'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Field } from '@/ui/field'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { errorToast, namedOptions, shorten, successToast } from '../labels'
import type { PricingChoices } from '../pricing-queries'
import type { EditorSubject } from '../rules/rule-form'
import { contextParts, filterableRules, NO_CONTEXT } from './price-preview'
import type { OverridesState } from './use-overrides-state'

/**
 * One shape serves all three controls, so the tab can spread its own props into each. Of the
 * three, only `AssignmentBar` calls `onEdit`.
 */
export interface OverridesProps {
  rules: PricingRule[]
  choices: PricingChoices
  state: OverridesState
  onEdit: (subject: EditorSubject) => void
}

/**
 * The value is the rule's id, so two rules whose shortened names read alike can still be told
 * apart when one is picked.
 */
const ruleOption = (rule: PricingRule, length: number) => ({
  value: rule.id,
  label: `P${priorityOf(rule)}: ${shorten(rule.name, length)}`,
})

export function OverridesToolbar({
  rules,
  choices,
  state,
  categories,
}: OverridesProps & { categories: { id: string; name: string }[] }) {
  const { list, context, isPreviewOpen } = state
  // True as soon as one field differs from "All". It marks the toolbar as filtered and puts a dot
  // on the preview button, so a closed panel still shows that a preview is on.
  const hasContext = contextParts(context).length > 0
  // The context decides which priorities are offered, among active rules only. Without a context
  // these are 2 to 5, with a region exactly 2. With only a segment or tier the upper limit is 1,
  // below the lower limit of 2, so no rule is offered.
  const offeredRules = filterableRules(byPriority(rules), context)
  // The chosen rule stays listed for as long as it filters.
  const listedRules = [...new Set([...offeredRules, ...rules.filter(({ id }) => id === list.filters.rule)])]
  // The rule filter holds either one of the three fixed words or a rule's id, and the tab tests
  // for the words first. The currency choice appears only when there is more than one currency,
  // and stands on the base currency until another is picked.
  return (
    <Toolbar filtered={list.isNarrowed || hasContext}>
      <SearchField
        label="Search products"
        placeholder="Search products..."
        value={list.filters.search}
        onValueChange={(search) => list.setFilters({ search })}
      />
      <Select
        className="sm:w-44"
        aria-label="Category"
        value={list.filters.category}
        onValueChange={(category) => list.setFilters({ category })}
        options={[
          { value: 'all', label: 'All Categories' },
          ...categories.map(({ id, name }) => ({ value: id, label: name })),
        ]}
      />
      <Select
        className="sm:w-44"
        aria-label="Rule"
        value={list.filters.rule}
        onValueChange={(rule) => list.setFilters({ rule })}
        options={[
          { value: 'all', label: 'All Rules' },
          { value: 'with-discount', label: 'With Discount' },
          { value: 'no-discount', label: 'No Discount' },
          ...listedRules.map((rule) => ({ ...ruleOption(rule, 30), group: 'Filter by Rule' })),
        ]}
      />
      {choices.currencies.length > 1 && (
        <Select
          className="sm:w-44"
          aria-label="Display prices in"
          title="Display prices in"
          value={state.viewCurrency ?? choices.baseCurrency}
          onValueChange={state.setViewCurrency}
          options={choices.currencies.map(({ currency_code }) => ({
            value: currency_code,
            label: `View in ${currency_code}`,
          }))}
        />
      )}
      <Button
        icon={<Eye />}
        aria-expanded={isPreviewOpen}
        className={isPreviewOpen || hasContext ? 'bg-brand-50 text-brand-700' : undefined}
        onClick={() => state.setPreviewOpen(!isPreviewOpen)}
      >
        Preview as…
        {hasContext && <span className="size-2 rounded-full bg-brand-600" />}
      </Button>
    </Toolbar>
  )
}

export function PreviewPanel({ choices, state: { context, setContext } }: OverridesProps) {
  const parts = contextParts(context)
  // The first entry of each row must be a field of the preview context, and `as const` keeps it a
  // literal type so that `context[key]` type-checks. The choices are names, not ids, because
  // `isFor` compares them as text with the values of a rule's conditions.
  const dimensions = [
    ['region', 'Geographic Region', choices.regions.map((one) => one.name)],
    ['rfmSegment', 'RFM Segment', RFM_SEGMENT_NAMES],
    ['customerTier', 'Customer Tier', choices.tiers.map((one) => one.name)],
  ] as const
  // Each pick replaces one field and keeps the other two, so region North with tier Gold reads
  // "North → Gold". The word "All" put before the names must stay the one that `contextParts` and
  // `isFor` test for.
  return (
    <Card
      title="Preview prices as a shopper"
      description="Pick a region, segment or tier to see the prices those shoppers would be charged. This only changes the preview below — nothing is saved."
    >
      <div className="grid gap-3 sm:grid-cols-3">
        {dimensions.map(([key, label, names]) => (
          <Field key={key} label={label}>
            <Select
              options={namedOptions(['All', ...names])}
              value={context[key]}
              onValueChange={(value) => setContext({ ...context, [key]: value })}
            />
          </Field>
        ))}
      </div>
      {parts.length > 0 && (
        <div className="mt-3 flex items-center justify-between gap-3 text-sm">
          <p>
            Editing prices for: <strong>{parts.join(' → ')}</strong>
          </p>
          <Button size="sm" onClick={() => setContext(NO_CONTEXT)}>
            Reset
          </Button>
        </div>
      )}
      <p className="mt-3 text-ink-faint text-xs">Rules themselves are managed on the Pricing Rules tab.</p>
    </Card>
  )
}

export function AssignmentBar({ rules, state, onEdit }: OverridesProps) {
  const selection = [...state.selected].map(String)
  // Sets a new Set instead of emptying the old one, because React tells a changed state by
  // identity.
  const clear = () => state.setSelected(new Set())
  const assign = useStoreMutation({
    mutationFn: async (storeId, id: string) => {
      // The rule is read again before saving, because the update sends the whole merged target
      // list and not just the additions. Targets are thus taken from the service, not from the
      // `rules` already on screen.
      const rule = await PricingService.getRuleWithConditions(storeId, id)
      // The Set drops products that the rule already has: targets a and b with b and c selected
      // give a, b, c. A rule without targets starts from an empty list.
      return PricingService.updateRule(storeId, {
        id,
        target_ids: [...new Set([...(rule?.target_ids ?? []), ...selection])],
      })
    },
    invalidates: [['pricing', 'rules']],
    successToast: ({ name }) => successToast(`Added ${selection.length} product(s) to "${name}"`),
    errorToast: errorToast('Failed to assign products to rule'),
    onSuccess: clear,
  })
  // The select's value stays empty, so it acts as a menu: picking a rule saves at once, and the
  // `id &&` test ignores the placeholder. Only active product rules are offered, since `targets`
  // reads `target_ids` as category ids for category rules and ignores them for rules on all
  // products.
  return (
    <div className="flex flex-wrap items-center gap-2 rounded-lg bg-brand-50/60 px-3 py-1.5 text-sm">
      <p
        role="status"
        className="mr-auto font-medium"
      >{`${formatCount(selection.length, 'product')} selected`}</p>
      <Button size="sm" onClick={() => onEdit({ selection })}>
        Create Rule
      </Button>
      or
      <Select
        id="assign-rule-select"
        aria-label="Assign to existing rule"
        size="sm"
        className="w-56"
        value=""
        disabled={assign.isPending}
        savesAtOnce
        onValueChange={(id) => id && assign.mutate(id)}
        options={[
          { value: '', label: assign.isPending ? 'Assigning...' : 'Assign to existing rule...' },
          ...rules
            .filter((rule) => rule.is_active && rule.applies_to === 'product')
            .map((rule) => ruleOption(rule, 25)),
        ]}
      />
      <Button size="sm" variant="ghost" onClick={clear}>
        Clear
      </Button>
    </div>
  )
}
