/*
 * Creates or edits a search rule, which pairs a search text with an action on chosen products. The
 * form holds the rule's fields, and the dialog watches some of them to derive warnings, the
 * product order and whether saving is allowed. Submitting runs one mutation that creates the rule
 * when no rule was passed in, and otherwise merges the edits and updates it.
 */
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  CheckboxField,
  DateField,
  FieldError,
  NumberField,
  RadioField,
  SelectField,
  TextField,
} from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Checkbox } from '@/ui/checkbox'
import { matchesSearch } from '@/ui/matches-search'
import { SearchField } from '@/ui/search-field'
import { SEARCH_RULE_KINDS, SEARCH_RULE_MAX_PRODUCTS, type SearchRule } from './search-rules'
import { createSearchRule, listSearchRules, updateSearchRule } from './search-rules-service'

/**
 * Limits how many checkboxes are drawn at once; searching still covers the full set of products.
 */
const MAX_LISTED = 200
const MATCH_TYPES = [
  { value: 'contains', label: 'Any search containing these words' },
  { value: 'exact', label: 'Only this exact search' },
]
const KINDS = SEARCH_RULE_KINDS.map(({ action, label, help }) => ({ value: action, label, hint: help }))

/**
 * Mostly fixes the shape of the fields. The rules for an empty search text, the number of products
 * and the date order are applied in the component through submitDisabled. A cleared priority
 * arrives as null and becomes 0, and unset dates are empty strings.
 */
const schema = z.object({
  query_pattern: z.string(),
  match_type: z.string(),
  action: z.string(),
  target_product_ids: z.array(z.string()),
  starts_on: z.string(),
  ends_on: z.string(),
  priority: z
    .number()
    .nullable()
    .transform((priority) => priority ?? 0),
  note: optionalText(),
  is_active: z.boolean(),
})

interface SearchRuleDialogProps {
  /**
   * Its absence is what makes the dialog create a rule; it also switches the titles, button text
   * and success message.
   */
  rule?: SearchRule
  /**
   * Maps product id to name. Its order is the order of the checkboxes, apart from products already
   * in the rule, which come first.
   */
  productNames: Map<string, string>
  onClose: () => void
}

export function SearchRuleDialog({ rule, productNames, onClose }: SearchRuleDialogProps) {
  // newId is passed as an initializer, so it runs once per opened dialog. Submitting again after a
  // failed save sends the same id, so both attempts refer to one rule.
  const [createdId] = useState(newId)
  const [find, setFind] = useState('')
  // The products saved in the rule at opening, not the current ticks. Sorting by these keeps rows
  // from jumping while the user ticks boxes.
  const targetedIds = rule?.target_product_ids ?? []
  const save = useStoreMutation({
    // Takes the schema's output type, because the transforms have already run by the time the
    // fields arrive here.
    mutationFn: async (storeId, fields: z.output<typeof schema>) => {
      if (!rule) return createSearchRule(storeId, { ...fields, id: createdId })
      // Fetches the rule's current state so the merge can consider changes saved since the dialog
      // opened. If the rule is no longer in the list, the version from opening stands in.
      const readAgain = async () => (await listSearchRules(storeId)).find(({ id }) => id === rule.id) ?? rule
      return updateSearchRule(storeId, rule.id, await mergedEdits(fields, rule, readAgain))
    },
    invalidates: [['search-rules']],
    successToast: {
      variant: 'success',
      title: rule ? 'Rule updated' : 'Rule created',
      description: 'Search results update within a couple of minutes.',
    },
    errorToast: 'Could not save the rule',
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: {
      query_pattern: rule?.query_pattern ?? '',
      match_type: rule?.match_type ?? 'contains',
      action: rule?.action ?? 'pin',
      target_product_ids: targetedIds,
      starts_on: rule?.starts_on ?? '',
      ends_on: rule?.ends_on ?? '',
      priority: rule?.priority ?? 0,
      note: rule?.note ?? '',
      is_active: rule?.is_active ?? true,
    },
    onSubmit: (fields) => save.mutateAsync(fields),
  })

  // watch re-renders the dialog when the form changes, which keeps the values derived below up to
  // date.
  const { query_pattern, action, target_product_ids: chosen, starts_on, ends_on } = form.watch()
  // The error text further down spells the limit out as a number, so change it together with the
  // constant.
  const hasTooMany = chosen.length > SEARCH_RULE_MAX_PRODUCTS
  // Compares the dates as text, which is correct for year-first dates with leading zeros. An empty
  // start sorts before any date, so an end date alone is accepted, and equal dates allow a one-day
  // rule.
  const endsTooEarly = ends_on !== '' && ends_on < starts_on
  // Order matters just for pinning, and with a single product there is nothing to order, so the
  // hint and the position numbers stay hidden.
  const isOrdered = action === 'pin' && chosen.length > 1
  const nameOf = (id: string) => productNames.get(id) ?? 'Product no longer available'
  // Adding targetedIds keeps products listed that have left productNames, so they can still be
  // unticked, and the Set removes duplicates. Sorting puts the rule's own products first and
  // filtering follows, both before the cut: with 500 products, 3 of them in the rule and no search
  // text, the list shows those 3 and 197 others.
  const listedIds = [...new Set([...productNames.keys(), ...targetedIds])]
    .sort((a, b) => Number(targetedIds.includes(b)) - Number(targetedIds.includes(a)))
    .filter((id) => matchesSearch([nameOf(id)], find))
    .slice(0, MAX_LISTED)
  // A new tick goes to the end, so the array order is the order of selection. With a and b chosen,
  // ticking c gives a, b, c; unticking a then moves b to #1. shouldDirty is needed because
  // setValue does not mark a field as changed by itself.
  const tick = (id: string, isTicked: boolean) =>
    form.setValue('target_product_ids', isTicked ? [...chosen, id] : chosen.filter((one) => one !== id), {
      shouldDirty: true,
    })

  return (
    <FormDialog
      form={form}
      size="lg"
      title={rule ? 'Edit search rule' : 'New search rule'}
      submitLabel={rule ? 'Save rule' : 'Create rule'}
      pendingLabel="Saving…"
      submitDisabled={!query_pattern.trim() || chosen.length === 0 || hasTooMany || endsTooEarly}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="query_pattern"
        required
        label="When someone searches for"
        placeholder="winter boots"
        maxLength={120}
      />
      <SelectField
        form={form}
        name="match_type"
        label="Match"
        hideLabel
        options={MATCH_TYPES}
        hint="Capitals and extra spaces do not matter."
      />
      <RadioField form={form} name="action" label="Then" look="cards" options={KINDS} />
      <fieldset className="flex flex-col gap-2 text-sm">
        <legend className="mb-1.5 font-medium">
          These products {chosen.length > 0 && `(${chosen.length} selected)`}
        </legend>
        {isOrdered && <p className="text-ink-faint text-xs">Shown in the order you select them.</p>}
        <SearchField
          label="Find a product"
          placeholder="Find a product"
          className="w-full sm:w-full"
          value={find}
          onValueChange={setFind}
        />
        <div className="flex max-h-48 flex-col gap-2 overflow-y-auto rounded-lg border border-line p-3">
          {listedIds.map((id) => (
            <div key={id} className="flex items-center justify-between gap-2">
              <Checkbox
                label={nameOf(id)}
                checked={chosen.includes(id)}
                onCheckedChange={(isTicked) => tick(id, isTicked)}
              />
              {isOrdered && chosen.includes(id) && (
                <span className="text-brand-700">{`#${chosen.indexOf(id) + 1}`}</span>
              )}
            </div>
          ))}
          {listedIds.length === 0 && <p className="text-ink-soft">No products match that.</p>}
        </div>
        {chosen.length === 0 && <p className="text-ink-soft text-xs">Select at least one product.</p>}
        <FieldError>
          {hasTooMany &&
            'Choose up to 20 products. A rule covering more than that is usually better handled by a collection.'}
        </FieldError>
      </fieldset>
      <div className="grid gap-x-3 gap-y-2 sm:grid-cols-2">
        <DateField form={form} name="starts_on" label="Starts (optional)" />
        <DateField form={form} name="ends_on" label="Ends (optional)" />
        <p className="text-ink-faint text-xs sm:col-span-2">
          Leave both empty to run until you turn it off. Dates follow your store's timezone.
        </p>
        <FieldError>{endsTooEarly && 'The end date is before the start date.'}</FieldError>
      </div>
      <NumberField
        form={form}
        name="priority"
        label="Priority"
        hint="When two rules match the same search, the higher number wins the top spot."
      />
      <TextField form={form} name="note" label="Note (optional)" placeholder="Why this rule exists" />
      <CheckboxField form={form} name="is_active" label="Rule is active" />
    </FormDialog>
  )
}
