/*
 * Lists the people who order for one buyer and holds the form that adds or edits them. One form
 * serves both jobs: editing decides whether submitting creates a person or updates the chosen one,
 * and edit keeps that state and the form values in step. Role and active state are not part of
 * editing in the form; the controls in the row save them at once through the same update mutation.
 * Both mutations invalidate the wholesale queries, and the list itself comes in through props.
 */
import { Users } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  type B2BBusinessUnit,
  type B2BBuyerAccount,
  type B2BBuyerUser,
  createBuyerUser,
  customerLabel,
  updateBuyerUser,
} from '@/services/wholesale/buyers-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { editedFields } from '@/shared/forms/edited-fields'
import { SearchableSelectField, SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { Select } from '@/ui/select'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { AddOrSave } from './add-or-save'
import { BUYER_ROLES, oneOf } from './buyer-options'
import { centsToAmountText, organisationFailure, spendLimit, spendLimitText } from './organisation-rules'
import { useCustomerOptions } from './use-customer-options'

/**
 * Used twice over: as a field of the form schema and, through parse, to turn a plain string from a
 * person or from the Select into one of the allowed roles.
 */
const role = oneOf(BUYER_ROLES)
const schema = z.object({
  customer_id: requiredText('Pick a person first'),
  role,
  business_unit_id: optionalText(),
  spend_limit_cents: spendLimit,
})

/**
 * Builds the form values for a person, or the blank form for null, which starts with the role
 * 'buyer'. customer_id is filled in while editing too, though its field is hidden then: the schema
 * requires it, and AddOrSave gets isBlank from it.
 */
const valuesOf = (person: B2BBuyerUser | null) => ({
  customer_id: person?.customer_id ?? '',
  role: role.parse(person?.role ?? 'buyer'),
  business_unit_id: person?.business_unit_id ?? '',
  spend_limit_cents: centsToAmountText(person?.spend_limit_cents ?? null),
})

export function PeopleTab({
  account,
  people,
  units,
}: {
  account: B2BBuyerAccount
  people: B2BBuyerUser[]
  units: B2BBusinessUnit[]
}) {
  const { currencyCode } = useCurrency()
  // People already listed are left out of the choices, deactivated ones included, because they are
  // still in the list. They come back through Reactivate and not by being added again.
  const customers = useCustomerOptions(people)
  // Null means the form adds somebody. Change it through edit, not directly, or the fields would
  // keep the values of the previous person.
  const [editing, setEditing] = useState<B2BBuyerUser | null>(null)
  const add = useStoreMutation({
    mutationFn: createBuyerUser,
    invalidates: [WHOLESALE_KEY],
    successToast: 'Person added',
    errorToast: organisationFailure('Could not add them'),
  })
  const update = useStoreMutation({
    mutationFn: updateBuyerUser,
    invalidates: [WHOLESALE_KEY],
    // A role is sent by the Select in the row and never by the form, so its presence in the change
    // tells which action failed and which title fits. organisationFailure returns a function,
    // hence the second call with the error.
    errorToast: (error, change) =>
      organisationFailure(change.role ? 'Could not change the role' : 'Could not update them')(error),
  })
  const form = useZodForm({
    schema,
    defaultValues: valuesOf(null),
    // The rest, person, holds customer_id and role. Both are needed to create somebody and are
    // dropped on an edit, where the form doesn't show them.
    onSubmit: async ({ business_unit_id, spend_limit_cents, ...person }) => {
      // The two fields that the form can change on an existing person. They are grouped so that
      // editedFields can set them against the stored person.
      const bounds = { business_unit_id, spend_limit_cents }
      if (editing) await update.mutateAsync({ ...editedFields(bounds, editing), id: editing.id })
      else await add.mutateAsync({ ...person, ...bounds, buyer_account_id: account.id })
      // Reached once the awaited mutation has succeeded. If it rejects, this is skipped, so the
      // typed values and the person being edited stay in place.
      edit(null)
    },
  })
  // Moves the form to another person, or back to adding with null. Cancel and a successful save
  // both end here.
  function edit(person: B2BBuyerUser | null): void {
    setEditing(person)
    form.reset(valuesOf(person))
  }
  // One flag for both mutations, so while either runs the row controls are locked for all people,
  // not just for the one being saved.
  const isBusy = add.isPending || update.isPending
  const isNobodyLeft = customers.options.length === 0 && !customers.loading && !customers.emptyText
  return (
    <div className="flex flex-col gap-4">
      {account.buyer_store_id && (
        <p className="text-ink-soft text-sm">
          This buyer’s staff can also order from their own store, where they are known by their email address.
          Whoever isn’t listed here orders without a spend limit.
        </p>
      )}
      <ResponsiveDataList
        label="People"
        items={people}
        rowKey={(person) => person.id}
        rowClassName={(person) => (person.is_active ? '' : 'opacity-60')}
        primary={customerLabel}
        columns={[
          {
            key: 'person',
            header: 'Person',
            mobile: 'hidden',
            className: 'font-medium text-ink',
            cell: customerLabel,
          },
          {
            key: 'role',
            header: 'Role',
            // The value comes from the stored person and not from local state, so a failed change
            // leaves the old role showing. Inactive people keep their role but can't have it
            // changed until they are reactivated.
            cell: (person) => (
              <Select
                size="sm"
                aria-label={`Role of ${customerLabel(person)}`}
                options={BUYER_ROLES}
                value={person.role}
                disabled={isBusy || !person.is_active}
                savesAtOnce
                onValueChange={(value) => update.mutate({ id: person.id, role: role.parse(value) })}
              />
            ),
          },
          {
            key: 'branch',
            header: 'Branch',
            // Falls back to a dash both for a person without a branch and for one whose branch is
            // not among the units given.
            cell: (person) => units.find((unit) => unit.id === person.business_unit_id)?.name ?? '—',
          },
          {
            key: 'limit',
            header: 'Spend limit',
            numeric: true,
            // A limit of 50000 cents in EUR reads "EUR 500", and null reads "No limit".
            cell: (person) => spendLimitText(currencyCode, person.spend_limit_cents),
          },
        ]}
        actionsHeader="Actions"
        actions={(person) => (
          <>
            <Button size="sm" disabled={isBusy} onClick={() => edit(person)}>
              Edit
            </Button>
            <Button
              size="sm"
              disabled={isBusy}
              onClick={() => update.mutate({ id: person.id, is_active: !person.is_active })}
            >
              {person.is_active ? 'Deactivate' : 'Reactivate'}
            </Button>
          </>
        )}
        empty={
          <EmptyState
            icon={<Users />}
            title="Nobody yet"
            description={`Add the people who order for ${customerLabel(account)}. Give one of them Approver or Admin so orders above your threshold have somebody to go to.`}
          />
        }
      />
      <Form form={form}>
        <h3 className="font-semibold text-sm">
          {editing ? `Edit ${customerLabel(editing)}` : 'Add someone'}
        </h3>
        <div className="grid gap-4 sm:grid-cols-2">
          {!editing && (
            <>
              <SearchableSelectField
                form={form}
                name="customer_id"
                label="Person"
                placeholder={isNobodyLeft ? 'Everyone is already added' : 'Search customers'}
                {...customers}
              />
              <SelectField
                form={form}
                name="role"
                label="Role"
                options={BUYER_ROLES.map(({ value, label, hint }) => ({
                  value,
                  label: `${label} — ${hint}`,
                }))}
              />
            </>
          )}
          <SelectField
            form={form}
            name="business_unit_id"
            label="Branch (optional)"
            options={[
              { value: '', label: 'No branch' },
              ...units.map((unit) => ({ value: unit.id, label: unit.name })),
            ]}
          />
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
          addLabel="Add person"
          isEditing={editing !== null}
          isBusy={isBusy}
          isBlank={!form.watch('customer_id')}
          onCancel={() => edit(null)}
        />
      </Form>
    </div>
  )
}
