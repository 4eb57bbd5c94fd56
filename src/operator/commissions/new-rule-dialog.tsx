/*
 * Collects a new commission rule, with either one rate or a list of tiers, and creates it. The
 * form holds the fields as typed, with null for an empty number, and the schema turns them into
 * table fields on submit. `isTiered` decides both which inputs are drawn and whether the tiers are
 * sent. The rule's id is not part of the form: it is fixed when the dialog mounts and added to
 * each attempt.
 */
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { useFieldArray } from 'react-hook-form'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { NumberField, SelectField, SwitchField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { type CommissionRuleFields, commissionRulesQuery, createCommissionRule } from './commissions-service'

/**
 * Lets a number field be empty while it is edited and reads it as 0 on submit.
 */
const numberOrZero = z
  .number()
  .nullable()
  .transform((typed) => typed ?? 0)
/**
 * A plain set of fields and not a `z.object`, so that the rule and each tier can spread it among
 * their own.
 */
const rate = { commission_type: z.enum(['percentage', 'flat']), commission_value: numberOrZero }

/**
 * `isTiered` is taken out here, as it only steers the form. With the switch off, tiers already
 * filled in are sent as null; with it on, the rule still carries its own type and value,
 * percentage and 0 unless they were changed. An empty description becomes undefined and is left
 * out of the request. A tier's `max_amount` stays null when blank, because there null means no
 * upper limit and 0 would not.
 */
const schema = z
  .object({
    ...rate,
    name: z.string(),
    description: z.string(),
    priority: numberOrZero,
    isTiered: z.boolean(),
    tiers: z.array(z.object({ ...rate, max_amount: z.number().nullable() })),
  })
  .transform(
    ({ isTiered, tiers, description, ...rule }): CommissionRuleFields => ({
      ...rule,
      description: description || undefined,
      tiers: isTiered ? tiers : null,
    }),
  )

/**
 * A function, so that each added tier is an object of its own. The null value shows as an empty
 * field and is submitted as 0.
 */
const blankCommissionTier = () => ({
  max_amount: null,
  commission_type: 'percentage' as const,
  commission_value: null,
})

/**
 * The tier rows are narrow and pass '%', while the single rate passes the full word. The values
 * must match the enum in `rate`.
 */
const typesWith = (percentage: string) => [
  { value: 'percentage', label: percentage },
  { value: 'flat', label: 'Flat' },
]

/**
 * For amounts and rates, which allow two decimals and nothing below 0. Priority takes whole
 * numbers and does not use it.
 */
const AMOUNT = { min: 0, digits: 2, step: 0.01 }

export function NewRuleDialog({ onClose }: { onClose: () => void }) {
  // `newId` is passed uncalled, so React runs it once, on the first render. If an answer is lost
  // and the operator submits again, `createCommissionRule` gets the same id and returns the rule
  // already made instead of adding a second.
  const [id] = useState(newId)
  const create = useAppMutation({
    mutationFn: (rule: CommissionRuleFields) => createCommissionRule({ ...rule, id }),
    invalidates: [commissionRulesQuery.queryKey],
    successToast: 'Commission rule created',
    errorToast: 'Create failed',
    onClose,
  })
  // One blank tier is there from the start, so turning the switch on shows a row to fill in.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: '',
      description: '',
      commission_type: 'percentage',
      commission_value: 0,
      priority: 100,
      isTiered: false,
      tiers: [blankCommissionTier()],
    },
    onSubmit: create.mutateAsync,
  })
  // Each entry of `fields` has a generated `id` that serves as the React key. The field names use
  // the position instead: with the first of two tiers removed, the second keeps its key but
  // becomes `tiers.0`.
  const tiers = useFieldArray({ control: form.control, name: 'tiers' })
  // Watched so that typing a name enables the button and the switch swaps the inputs. A name of
  // spaces alone leaves the button disabled.
  const [name, isTiered] = form.watch(['name', 'isTiered'])

  // The last tier cannot be removed, so a tiered rule never has an empty list, which the rules
  // page would show as a rule without tiers. The 'and above' placeholder follows the position, so
  // it moves down when a tier is added.
  return (
    <FormDialog
      form={form}
      title="New commission rule"
      submitLabel="Create"
      pendingLabel="Creating…"
      submitDisabled={!name.trim()}
      sentByButton
      onClose={onClose}
    >
      <Notice>
        It holds for new orders. No page or mail tells your merchants what you charge, so write to them under
        Messages first.
      </Notice>
      <TextField form={form} name="name" label="Name" required />
      <TextareaField form={form} name="description" label="Description" rows={2} />
      <SwitchField
        form={form}
        name="isTiered"
        label="Use volume tiers"
        hint="Charge different rates as order value grows."
      />
      {isTiered ? (
        <div className="flex flex-col gap-2">
          {tiers.fields.map(({ id }, row) => (
            <div key={id} className="grid grid-cols-[3fr_2fr_2fr_auto] items-end gap-2">
              <NumberField
                form={form}
                name={`tiers.${row}.max_amount`}
                label="Up to amount"
                hideLabel={row > 0}
                placeholder={row === tiers.fields.length - 1 ? 'and above' : 'e.g. 500'}
                {...AMOUNT}
              />
              <SelectField
                form={form}
                name={`tiers.${row}.commission_type`}
                label="Type"
                hideLabel={row > 0}
                options={typesWith('%')}
              />
              <NumberField
                form={form}
                name={`tiers.${row}.commission_value`}
                label="Value"
                hideLabel={row > 0}
                {...AMOUNT}
              />
              <IconButton
                label="Remove tier"
                icon={<X />}
                disabled={tiers.fields.length === 1}
                onClick={() => tiers.remove(row)}
              />
            </div>
          ))}
          <Button
            variant="ghost"
            size="sm"
            icon={<Plus />}
            className="self-start"
            onClick={() => tiers.append(blankCommissionTier())}
          >
            Add tier
          </Button>
          <p className="text-ink-soft text-xs">Leave the last tier's amount blank for "and above".</p>
        </div>
      ) : (
        <div className="grid grid-cols-2 gap-4">
          <SelectField form={form} name="commission_type" label="Type" options={typesWith('Percentage')} />
          <NumberField form={form} name="commission_value" label="Value" {...AMOUNT} />
        </div>
      )}
      <NumberField
        form={form}
        name="priority"
        label="Priority"
        digits={0}
        hint="Lower number is evaluated first."
      />
    </FormDialog>
  )
}
