/*
 * Shows the dialog that creates, edits or deletes one pricing rule. The subject decides the
 * starting values, the title, the warnings and which sections appear. On submit the form's values
 * pass through ruleChanges into the save mutation, which first merges them with the stored rule if
 * one is being edited. Deleting takes a separate path, through a confirmation and its own
 * mutation. The dialog's texts follow the fields while they are being edited.
 */
import { useState } from 'react'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { offerDay } from '@/services/marketing/offer-day'
import { PRICING_PRIORITY_OPTIONS, windowState } from '@/services/pricing/pricing-rules'
import { PricingService, type RuleChanges } from '@/services/pricing/pricing-service'
import { NumberField, SelectField, SwitchField, TextField } from '@/shared/forms/fields'
import { keepEnter } from '@/shared/forms/keep-enter'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { DraftDialog } from '@/ui/draft-dialog'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { successToast } from '../labels'
import type { PricingChoices } from '../pricing-queries'
import { AdvancedOptions, ConditionsSection, ProductPreview } from './rule-editor-sections'
import {
  defaultName,
  type EditorSubject,
  mergedRuleChanges,
  type RuleFields,
  ruleChanges,
  ruleFields,
  ruleSchema,
} from './rule-form'
import { DELETED_RULE_EFFECT, useDeleteRule } from './use-delete-rule'

/**
 * The select works with strings, so the form holds the priority as text and ruleChanges turns it
 * back into a number.
 */
const PRIORITIES = PRICING_PRIORITY_OPTIONS.map(({ value, label }) => ({ value: String(value), label }))

/**
 * The switch outranks the dates: a rule that is off reads as inactive even inside its window. One
 * that is on but starts tomorrow reads as scheduled, so nobody takes the switch alone as proof
 * that prices have changed.
 */
function statusLine({ isActive, startDate, endDate }: RuleFields) {
  if (!isActive) return 'Inactive'
  return {
    live: 'Active',
    scheduled: `Active, but not yet — it starts ${startDate}. Set under Advanced Options.`,
    expired: `Active, but finished — it ended ${endDate}. Set under Advanced Options.`,
  }[windowState({ start_date: startDate, end_date: endDate }, offerDay())]
}

/**
 * The order of the checks matters. A selection is announced with its count, and a rule or a
 * product gets just the note about the till. Only a subject with none of the three is said to
 * reach all products, which matches the scope that ruleChanges gives such a rule.
 */
function reachOf({ rule, product, selection }: EditorSubject) {
  const till =
    'It changes online prices only: the till charges the price in the inventory. Lower that one too, and online shoppers get both reductions.'
  if (selection) return `Applying to: ${formatCount(selection.length, 'selected product')}. ${till}`
  if (rule || product) return till
  return `Applying to: all products. To discount only some, choose them under Product Overrides first. ${till}`
}

interface PricingRuleEditorProps {
  subject: EditorSubject
  choices: PricingChoices
  /**
   * Runs after a successful save. Cancelling and deleting go through onClose instead.
   */
  onSaved?: () => void
  onClose: () => void
}

export function PricingRuleEditor({ subject, choices, onSaved, onClose }: PricingRuleEditorProps) {
  const { rule, product } = subject
  // Made once and kept in state, so that a second try after a failed save sends the same id. An id
  // made on each render would turn the retry into another rule. It also stays that of the first
  // render if the subject changes while the editor is mounted.
  const [id] = useState(() => rule?.id ?? newId())
  const { confirmDelete, dialog } = useConfirmDialog()
  const remove = useDeleteRule(onClose)
  const save = useStoreMutation({
    // A new rule is sent whole, as there is nothing to merge it with. For an existing one, the
    // rule as it was when the editor opened is the base, and readAgain supplies its present state.
    mutationFn: async (storeId, changes: RuleChanges) => {
      const readAgain = () => PricingService.getRuleWithConditions(storeId, id)
      const merged = rule ? await mergedRuleChanges(changes, rule, readAgain) : changes
      // The id comes last, so that nothing in the merged changes can replace it.
      return PricingService.updateRule(storeId, { ...merged, id })
    },
    invalidates: [['pricing', 'rules'], ['proposals']],
    successToast: successToast(rule ? 'Pricing rule updated' : 'Pricing rule created'),
    errorToast: 'Failed to save pricing rule',
    onSuccess: () => onSaved?.(),
    onClose,
  })
  const form = useZodForm({
    schema: ruleSchema,
    defaultValues: ruleFields(subject),
    // Hands back the mutation's promise, so that the form can wait for the save to end.
    onSubmit: (values) => save.mutateAsync(ruleChanges(values, subject)),
  })
  // Offered only with an existing rule, so the id here is that rule's own and not a new one.
  const askToDelete = async () => {
    if (await confirmDelete(`"${rule?.name}"`, { effect: DELETED_RULE_EFFECT })) remove.mutate(id)
  }
  // Keeps the chosen regions consistent with the currency. With a region on EUR and one on USD
  // chosen, a switch to EUR keeps just the first. A name that is no longer among the configured
  // regions goes as well, while a switch to all currencies drops nothing.
  const dropForeignRegions = (currency: string) => {
    const fits = (name: string) =>
      choices.regions.some((one) => one.name === name && one.currency === currency)
    if (currency !== 'all') form.setValue('regions', form.getValues('regions').filter(fits))
  }

  // Watches every field, so each edit renders the editor again and keeps the status line, the
  // placeholder name and the hints current.
  const fields = form.watch()
  // True when a rule is opened by itself rather than from one of its products. The name is locked
  // then, and the notice about all products is shown.
  const isRuleEditMode = rule !== undefined && !product
  const isPercent = fields.type === 'percentage' || fields.type === 'markup'
  const code = fields.currency === 'all' ? choices.baseCurrency : fields.currency
  const amountHint =
    fields.currency === 'all'
      ? `In ${code}, your base currency, and converted for each shopper.`
      : `In ${code}, the currency this rule applies to.`
  // The last two types can't be chosen for a new rule. They are listed when the stored rule
  // already has them, and the test is on the stored rule, not on the field, so the option remains
  // after another type is picked.
  const types = [
    { value: 'percentage', label: 'Percentage (%)' },
    { value: 'fixed_amount', label: `Fixed (${code})` },
    ...(rule?.rule_type === 'fixed_price' ? [{ value: 'fixed_price', label: `Set price (${code})` }] : []),
    ...(rule?.rule_type === 'markup' ? [{ value: 'markup', label: 'Markup (%)' }] : []),
  ]
  const editTitle = product ? 'Edit Product Pricing' : `Edit Rule: ${rule?.name}`
  // Tells whether an edit that was started from one product would reach further. A product rule
  // with exactly one target doesn't, but one with three targets, without a target list or with
  // another scope does, and then the notice appears.
  const isWider = rule && (rule.applies_to !== 'product' || rule.target_ids?.length !== 1)

  return (
    <>
      <DraftDialog
        title={rule ? editTitle : 'Create Pricing Rule'}
        description={reachOf(subject)}
        size="lg"
        isSending={form.isSending}
        unsaved={form.formState.isDirty}
        guarded={form.formState.isDirty || form.isSubmitting}
        onClose={onClose}
        onSubmit={form.submit}
        bodyClassName="flex flex-col gap-5"
        footer={
          <>
            {rule && (
              <Button className="mr-auto text-danger-ink" busy={remove.isPending} onClick={askToDelete}>
                {remove.isPending ? 'Deleting...' : 'Delete'}
              </Button>
            )}
            <Button onClick={onClose}>Cancel</Button>
            <Button type="submit" variant="primary" busy={form.isSubmitting}>
              {form.isSubmitting ? 'Saving...' : 'Save Rule'}
            </Button>
          </>
        }
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: half a rule, sent by Enter, would change all prices at once. */}
        <div className="contents" onKeyDown={keepEnter}>
          {(isRuleEditMode || isWider) && (
            <Notice title="Editing Active Rule">
              Changes will apply to <strong>all products</strong> under this rule.
            </Notice>
          )}
          {product && <ProductPreview form={form} choices={choices} product={product} />}
          <section className="grid gap-3 sm:grid-cols-2">
            <h3 className="font-semibold text-sm sm:col-span-2">Applicability</h3>
            <SelectField
              form={form}
              name="currency"
              label="Currency"
              onValueChange={dropForeignRegions}
              options={[
                { value: 'all', label: 'All Currencies (Converted)' },
                ...choices.currencies.map((one) => ({
                  value: one.currency_code,
                  label: `${one.currency_name ?? one.currency_code} (${one.currency_code})`,
                })),
              ]}
            />
            <SwitchField
              form={form}
              name="isActive"
              label="Status"
              aria-label="Rule status"
              hint={statusLine(fields)}
            />
          </section>
          <TextField
            form={form}
            name="name"
            label="Rule Name"
            placeholder={defaultName(fields)}
            disabled={isRuleEditMode}
          />
          <section className="grid gap-3 sm:grid-cols-3">
            <h3 className="font-semibold text-sm sm:col-span-3">Discount</h3>
            <SelectField form={form} name="type" label="Type" options={types} />
            <NumberField
              form={form}
              name="value"
              label="Value"
              digits={isPercent ? 4 : 2}
              placeholder={isPercent ? '10' : '500'}
              trailing={isPercent ? '%' : code}
              hint={isPercent ? undefined : amountHint}
            />
            <SelectField
              form={form}
              name="priority"
              label="Priority"
              options={PRIORITIES}
              hint="The lowest number wins. Of equals for the same customers, the newest does, even if it takes less off."
            />
          </section>
          {!product && <ConditionsSection form={form} choices={choices} />}
          <AdvancedOptions form={form} />
          <p className="text-ink-faint text-xs">
            Rules with specific currencies will only apply to orders in that currency.
          </p>
        </div>
      </DraftDialog>
      {dialog}
    </>
  )
}
