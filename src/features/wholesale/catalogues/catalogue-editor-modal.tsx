/*
 * Creates or edits a catalogue: its details, its products and who it is assigned to. The form
 * collects all of it, including the removals, and nothing is sent until it is submitted. The save
 * then runs up to four calls in a fixed order: the catalogue itself, its products, the removals
 * and the new assignment. They share one id, settled before the first call, so a new catalogue can
 * be referred to by the later steps. The calls are awaited one by one, so one that fails stops
 * those after it.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import {
  type B2BBusinessUnit,
  type B2BBuyerAccount,
  customerLabel,
} from '@/services/wholesale/buyers-service'
import {
  assignCatalog,
  type B2BCatalog,
  createWholesaleCatalog,
  saveCatalogItems,
  unassignCatalog,
  updateWholesaleCatalog,
} from '@/services/wholesale/prices-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { differences } from '@/shared/forms/differences'
import { editedFields } from '@/shared/forms/edited-fields'
import { CheckboxField, ControlField, SelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { IconButton } from '@/ui/icon-button'
import { VariantMultiSelect } from '../variant-select'

/**
 * The last three fields are not columns of the catalogue. The mutation takes them out first and
 * passes the remaining ones on as the catalogue's own fields.
 */
const schema = z.object({
  name: requiredText('Give the catalogue a name'),
  description: optionalText(),
  is_default: z.boolean(),
  variantIds: z.array(z.string()),
  unassigned: z.array(z.string()),
  assignTo: z.string(),
})

interface CatalogueEditorModalProps {
  /**
   * Null means a new catalogue, which decides between create and update, the wording, and whether
   * the "Assigned to" section appears.
   */
  catalog: B2BCatalog | null
  variantIds: string[]
  /**
   * The ids here are what unassignCatalog receives, so they have to identify what it removes. They
   * are separate from the account and unit ids offered for a new assignment.
   */
  assignees: { id: string; name: string }[]
  accounts: B2BBuyerAccount[]
  units: B2BBusinessUnit[]
  onClose: () => void
}

/**
 * The rest, stored, collects the props not named here, which leaves variantIds. It is kept as an
 * object so that it can be compared by key in the save. A prop added to the interface but not
 * named here would end up in it too.
 */
export function CatalogueEditorModal({
  catalog,
  assignees,
  accounts,
  units,
  onClose,
  ...stored
}: CatalogueEditorModalProps) {
  // The initialiser runs on the first render alone, so a new catalogue keeps the same id through
  // later renders. Calling newId directly in the body would give a different one each time.
  const [id] = useState(() => catalog?.id ?? newId())
  const save = useStoreMutation({
    // The catalogue comes first because the products and the assignment refer to its id.
    mutationFn: async (storeId, { variantIds, unassigned, assignTo, ...fields }: z.output<typeof schema>) => {
      if (catalog) await updateWholesaleCatalog(storeId, { ...editedFields(fields, catalog), id })
      else await createWholesaleCatalog(storeId, { ...fields, id })
      // A new catalogue has its products saved even when none are picked. An existing one has them
      // saved if the selection differs from the stored one, so changing just the name leaves the
      // product list alone. For an existing catalogue the stored list goes along as seen.
      if (!catalog || 'variantIds' in differences({ variantIds }, stored))
        await saveCatalogItems(storeId, {
          catalogId: id,
          variantIds,
          seen: catalog ? stored.variantIds : undefined,
        })
      // Comes before the assignment, so a buyer who is taken off and picked again in the same save
      // ends up assigned.
      await unassignCatalog(storeId, unassigned)
      // Undoes the value built in the options below: "buyer:42" gives kind "buyer" and target
      // "42". "Nobody for now" has an empty value, which leaves target undefined and ends the save
      // here. An id must not contain a colon, since whatever follows a second one would be lost.
      const [kind, target] = assignTo.split(':')
      if (!target) return
      // Sets exactly one of the two target fields. Whatever is not 'buyer' is taken to be a
      // branch, so a third kind of option would need its own case here.
      await assignCatalog(storeId, {
        catalog_id: id,
        ...(kind === 'buyer' ? { buyer_account_id: target } : { business_unit_id: target }),
      })
    },
    invalidates: [WHOLESALE_KEY],
    successToast: catalog ? 'Catalogue saved' : 'Catalogue created',
    errorToast: failureToast('Could not save it', {
      one_default_per_store: 'Another catalogue is already the default. Turn that one off first.',
    }),
    onClose,
  })
  // Starts with nothing to remove and nobody to add, whatever the stored catalogue holds;
  // assignments are entered as changes, while the products are entered as the full list.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: catalog?.name ?? '',
      description: catalog?.description ?? '',
      is_default: catalog?.is_default ?? false,
      variantIds: stored.variantIds,
      unassigned: [],
      assignTo: '',
    },
    onSubmit: save.mutateAsync,
  })
  // Ids marked for removal. The bin button adds to this list and marks the form as changed, but
  // the assignment itself stays until the save, and closing the dialog first drops the marks.
  const unassigned = form.watch('unassigned')
  // Those still shown: with assignees a and b and a marked for removal, b is left. The id in this
  // callback belongs to the assignee and hides the catalogue id of the same name.
  const staying = assignees.filter(({ id }) => !unassigned.includes(id))
  return (
    <FormDialog
      form={form}
      title={catalog ? 'Edit catalogue' : 'New catalogue'}
      description="Pick the products a buyer on this catalogue can see."
      submitLabel={catalog ? 'Save catalogue' : 'Create catalogue'}
      pendingLabel="Saving…"
      submitDisabled={!form.watch('name').trim()}
      onClose={onClose}
    >
      <TextField form={form} name="name" label="Name" required placeholder="Core range" />
      <TextField
        form={form}
        name="description"
        label="Description (optional)"
        placeholder="What this range is for"
      />
      <ControlField
        form={form}
        name="variantIds"
        label={`Products (${form.watch('variantIds').length} selected)`}
        hint="Leave empty and this catalogue shows nothing — which is different from a buyer with no catalogue at all, who sees your whole range."
      >
        {(control) => <VariantMultiSelect {...control} placeholder="Search products to add" />}
      </ControlField>
      <CheckboxField
        form={form}
        name="is_default"
        label="Use for every buyer without their own catalogue"
        hint="Only one catalogue can be the default."
      />
      {catalog && (
        <section className="text-sm">
          <h3 className="font-medium">Assigned to</h3>
          {assignees.length === 0 && <p className="text-ink-faint">Nobody yet.</p>}
          {unassigned.length > 0 && (
            <p className="text-ink-faint">
              {`${formatCount(unassigned.length, 'buyer or branch', 'buyers or branches')} will be taken off when you save.`}
            </p>
          )}
          {staying.map(({ id, name }) => (
            <div key={id} className="flex items-center justify-between gap-2">
              {name}
              <IconButton
                size="sm"
                label="Unassign"
                icon={<Trash2 />}
                onClick={() => form.setValue('unassigned', [...unassigned, id], { shouldDirty: true })}
              />
            </div>
          ))}
        </section>
      )}
      <SelectField
        form={form}
        name="assignTo"
        label={`${catalog ? 'Assign to someone else' : 'Assign to'} (optional)`}
        hint="A branch assignment beats the buyer’s own."
        options={[
          { value: '', label: 'Nobody for now' },
          ...accounts.map((account) => ({
            value: `buyer:${account.id}`,
            label: customerLabel(account),
            group: 'Buyers',
          })),
          ...units.map((unit) => ({ value: `unit:${unit.id}`, label: unit.name, group: 'Branches' })),
        ]}
      />
    </FormDialog>
  )
}
