/*
 * Lists a buyer's branches above a single form that both adds and edits. `editing` decides which:
 * null creates a branch, a branch in it gets updated. `edit` sets that state and the form's values
 * together, and the Edit and Cancel buttons, a successful save and the removal of the branch being
 * edited all go through it. The branches and people come in as props, so a change shows up once
 * the invalidated wholesale queries have been read again.
 */
import { Building2 } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  type B2BBusinessUnit,
  type B2BBuyerAccount,
  type B2BBuyerUser,
  createBusinessUnit,
  deleteBusinessUnit,
  updateBusinessUnit,
} from '@/services/wholesale/buyers-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { editedFields } from '@/shared/forms/edited-fields'
import { SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { AddOrSave } from './add-or-save'
import {
  centsToAmountText,
  organisationFailure,
  removalMessage,
  spendLimit,
  spendLimitText,
} from './organisation-rules'

const schema = z.object({
  name: requiredText('Give the branch a name'),
  parent_id: optionalText(),
  cost_centre: optionalText(),
  spend_limit_cents: spendLimit,
})

/**
 * Turns a branch, or null for a new one, into what the inputs hold. Missing texts become empty
 * strings, while a missing limit is passed on as null and not as 0, which would be a limit of its
 * own.
 */
const valuesOf = (unit: B2BBusinessUnit | null) => ({
  name: unit?.name ?? '',
  parent_id: unit?.parent_id ?? '',
  cost_centre: unit?.cost_centre ?? '',
  spend_limit_cents: centsToAmountText(unit?.spend_limit_cents ?? null),
})

export function BranchesTab({
  account,
  people,
  units,
}: {
  account: B2BBuyerAccount
  people: B2BBuyerUser[]
  units: B2BBusinessUnit[]
}) {
  const { currencyCode } = useCurrency()
  const { confirm, dialog } = useConfirmDialog()
  const [editing, setEditing] = useState<B2BBusinessUnit | null>(null)
  // Supplies the id of a new branch, bound to its name. It is renewed only after a success, so a
  // retry that follows a failed attempt asks for the key of the same name with no renewal in
  // between. Without the renewal, the next branch could be given a key that was already used.
  const retry = useRetryKey()
  // The same mutation serves both cases and reads `editing` for the call and for the messages. An
  // update sends what `editedFields` makes of the form and the branch, plus the id; a new branch
  // also carries the account it belongs to.
  const save = useStoreMutation({
    mutationFn: (storeId, fields: z.output<typeof schema>) =>
      editing
        ? updateBusinessUnit(storeId, { ...editedFields(fields, editing), id: editing.id })
        : createBusinessUnit(storeId, {
            ...fields,
            id: retry.keyFor(fields.name),
            buyer_account_id: account.id,
          }),
    invalidates: [WHOLESALE_KEY],
    successToast: editing ? 'Branch updated' : 'Branch added',
    errorToast: organisationFailure(editing ? 'Could not update the branch' : 'Could not add the branch'),
    onSuccess: retry.renew,
  })
  const removing = useStoreMutation({
    mutationFn: deleteBusinessUnit,
    invalidates: [WHOLESALE_KEY],
    errorToast: organisationFailure('Could not remove it'),
  })
  const form = useZodForm({
    schema,
    defaultValues: valuesOf(null),
    // `edit` is declared further down, but a function declaration is hoisted, and it runs only
    // after a save, when `form` exists. As this happens on success alone, a failed save leaves the
    // typed values in place.
    onSubmit: (fields) => save.mutateAsync(fields, { onSuccess: () => edit(null) }),
  })

  // The state and the fields must change together. With `setEditing` alone, the heading would name
  // one branch while the fields held the values of another, and saving would write them to it.
  function edit(unit: B2BBusinessUnit | null): void {
    setEditing(unit)
    form.reset(valuesOf(unit))
  }
  // Counts only people assigned to this very branch, not those in branches below it.
  const headcount = (unit: B2BBusinessUnit) =>
    people.filter((person) => person.business_unit_id === unit.id).length
  async function remove(unit: B2BBusinessUnit) {
    // Names the branches directly below for the warning. With A over B and B over C, removing A
    // mentions B but not C.
    const branchesBelow = units.filter((other) => other.parent_id === unit.id).map(({ name }) => name)
    if (
      await confirm({
        title: `Remove ${unit.name}?`,
        message: removalMessage(unit, headcount(unit), branchesBelow),
        confirmLabel: 'Remove',
        tone: 'danger',
        undo: null,
      })
    ) {
      // If the removed branch was in the form, the form goes back to adding, since saving would
      // update a branch that is gone. Edits to a different branch are left alone.
      removing.mutate(unit.id, { onSuccess: () => editing?.id === unit.id && edit(null) })
    }
  }
  // One flag for both requests: while either runs, the row buttons and the form's buttons are
  // disabled, so two changes from here do not overlap.
  const isBusy = save.isPending || removing.isPending
  // Keeps a branch from being chosen as its own parent. While adding, `editing?.id` is undefined
  // and every branch is offered.
  const parents = units
    .filter((unit) => unit.id !== editing?.id)
    .map((unit) => ({ value: unit.id, label: unit.name }))
  // The watched name makes the submit button follow the typing, and a name of spaces alone counts
  // as blank. `useMarkedNumber` is a hook called within the JSX, so the spend limit field must not
  // be put behind a condition.
  return (
    <div className="flex flex-col gap-4">
      <ResponsiveDataList
        label="Branches"
        items={units}
        rowKey={(unit) => unit.id}
        primary={(unit) => unit.name}
        columns={[
          {
            key: 'name',
            header: 'Branch',
            mobile: 'hidden',
            className: 'font-medium text-ink',
            cell: (unit) => unit.name,
          },
          {
            key: 'parent',
            header: 'Under',
            // A parent that is not among the units shows the same dash as a top-level branch.
            cell: (unit) => units.find((other) => other.id === unit.parent_id)?.name ?? '—',
          },
          { key: 'centre', header: 'Cost centre', cell: (unit) => unit.cost_centre ?? '—' },
          {
            key: 'limit',
            header: 'Spend limit',
            numeric: true,
            cell: (unit) => spendLimitText(currencyCode, unit.spend_limit_cents),
          },
          { key: 'people', header: 'People', numeric: true, cell: headcount },
        ]}
        actionsHeader="Actions"
        actions={(unit) => (
          <>
            <Button size="sm" disabled={isBusy} onClick={() => edit(unit)}>
              Edit
            </Button>
            <Button size="sm" disabled={isBusy} onClick={() => remove(unit)}>
              Remove
            </Button>
          </>
        )}
        empty={
          <EmptyState
            icon={<Building2 />}
            title="No branches"
            description="A branch is a depot, region or cost centre that orders on its own. Give it a spend limit to bound everyone in it."
          />
        }
      />
      <Form form={form}>
        <h3 className="font-semibold text-sm">{editing ? `Edit ${editing.name}` : 'Add a branch'}</h3>
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField form={form} name="name" label="Name" placeholder="Northern depot" />
          <SelectField
            form={form}
            name="parent_id"
            label="Under (optional)"
            options={[{ value: '', label: 'Top level' }, ...parents]}
          />
          <TextField form={form} name="cost_centre" label="Cost centre (optional)" placeholder="CC-2481" />
          <TextField
            form={form}
            name="spend_limit_cents"
            label={`Spend limit (optional, ${currencyCode})`}
            inputMode="decimal"
            placeholder="No limit"
            {...useMarkedNumber({})}
          />
        </div>
        <AddOrSave
          addLabel="Add branch"
          isEditing={editing !== null}
          isBusy={isBusy}
          isBlank={!form.watch('name').trim()}
          onCancel={() => edit(null)}
        />
      </Form>
      {dialog}
    </div>
  )
}
