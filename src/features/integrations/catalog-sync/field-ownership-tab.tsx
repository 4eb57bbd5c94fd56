/*
 * Lets a merchant decide, for one import source at a time, which fields an import may change,
 * along with two switches that apply to the whole source. The sources come from the parent, and
 * the only state kept here is which one is picked. Each control saves at once through one of two
 * mutations, and both invalidate the sources query, so that the controls then show what was
 * stored.
 */
import type { QueryKey } from '@tanstack/react-query'
import { ListChecks } from 'lucide-react'
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { resolveFieldOwnership } from '@/services/integrations/field-ownership'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { Field } from '@/ui/field'
import { Select } from '@/ui/select'
import { Table, TableCell, TableHeading } from '@/ui/table'
import type { ToastRequest } from '@/ui/toast'
import { ToggleSwitch } from '@/ui/toggle-switch'
import {
  type IngestionSource,
  SOURCES_KEY,
  type SourceChanges,
  setFieldOwner,
  updateSource,
} from './catalog-sync-service'
import { FIELD_OWNERSHIP_GROUPS } from './field-ownership-groups'

/**
 * The values are what gets saved as a field's owner; only the labels are meant for reading.
 */
const OWNERS = [
  { value: 'feed', label: 'The import' },
  { value: 'merchant', label: 'Me' },
]

export function FieldOwnershipTab({
  sources,
  onShowSources,
}: {
  sources: IngestionSource[]
  onShowSources: () => void
}) {
  // Matches no source until the merchant picks one, which leaves the first in the list selected.
  const [pickedId, setPickedId] = useState('')
  // `satisfies` checks the shape and has `invalidates` inferred as a tuple of one key, not as an
  // array of any length.
  const feedback = {
    invalidates: [SOURCES_KEY],
    errorToast: { title: 'Error', description: 'Could not save that change. Please try again.' },
  } satisfies { invalidates: [QueryKey]; errorToast: ToastRequest }
  const settings = useStoreMutation({ mutationFn: updateSource, ...feedback })
  // Separate from `settings` because changing one owner means reading the stored map first,
  // whereas a switch just writes its own column.
  const ownership = useStoreMutation({ mutationFn: setFieldOwner, ...feedback })
  // Either save disables both switches and all the owner selects. `setFieldOwner` reads the map
  // and then writes it back whole, so changes made in this tab must not overlap.
  const isPending = settings.isPending || ownership.isPending
  // Looked up on each render, so fresh data shows after a save, and a picked source that has since
  // been removed gives way to the first one left.
  const source = sources.find(({ id }) => id === pickedId) ?? sources[0]
  // The hooks must stay above this return, since React needs the same ones called on every render,
  // with or without a source.
  if (!source) {
    return (
      <EmptyState
        icon={<ListChecks />}
        title="No import sources yet"
        description="Field ownership decides what a scheduled import may change. Add an import source and it will appear here."
        action={<Button onClick={onShowSources}>Go to Import Sources</Button>}
      />
    )
  }
  const owners = resolveFieldOwnership(source.field_ownership)
  // The id is spread in last, so `changes` cannot direct the save to another source.
  const save = (changes: SourceChanges) => settings.mutate({ ...changes, id: source.id })

  // The switches treat an unset column differently: `!== false` shows unmapped columns as on,
  // while `=== true` shows putting products on sale as off. The select hands back a plain string,
  // so its handler narrows it: 'feed' passes through and anything else is saved as 'merchant'.
  return (
    <div className="flex max-w-3xl flex-col gap-4">
      <Card
        title="Who wins when a product is imported again"
        description="An import runs on a schedule, so the same product arrives many times. For each field you choose whether the import keeps it up to date, or whether your own edit stands. A field you own is still filled in from the import until you change it here — after that, imports leave it alone."
      >
        <Field label="Import source">
          <Select
            options={sources.map(({ id, name }) => ({ value: id, label: name }))}
            value={source.id}
            onValueChange={setPickedId}
          />
        </Field>
      </Card>
      <Card
        flush
        title="Columns you have not mapped"
        description="A column in your file that is not one of the fields below becomes one of your own custom fields, so nothing in the file is lost. It stays hidden from your storefront until you publish it yourself."
        actions={
          <ToggleSwitch
            aria-label="Columns you have not mapped"
            disabled={isPending}
            checked={source.auto_create_custom_fields !== false}
            onCheckedChange={(isOn) => save({ auto_create_custom_fields: isOn })}
          />
        }
      />
      <Card
        flush
        title="Put imported products on sale"
        description="Off, an imported product waits in your inventory so you can check it and set a price before shoppers see it. On, it goes on sale as soon as it has a price — useful when the file you import from is already your live catalogue."
        actions={
          <ToggleSwitch
            aria-label="Put imported products on sale"
            disabled={isPending}
            checked={source.publish_on_import === true}
            onCheckedChange={(isOn) => save({ publish_on_import: isOn })}
          />
        }
      />
      {FIELD_OWNERSHIP_GROUPS.map(({ title, blurb, fields }) => (
        <Card key={title} flush title={title} description={blurb}>
          <Table>
            <thead>
              <tr>
                <TableHeading>Field</TableHeading>
                <TableHeading className="w-40">Kept up to date by</TableHeading>
              </tr>
            </thead>
            <tbody>
              {fields.map(([key, label, hint]) => (
                <tr key={key}>
                  <TableCell className="whitespace-normal">
                    {label}
                    {hint && <span className="block text-ink-soft text-xs">{hint}</span>}
                  </TableCell>
                  <TableCell>
                    <Select
                      size="sm"
                      aria-label={label}
                      disabled={isPending}
                      options={OWNERS}
                      value={owners[key]}
                      savesAtOnce
                      onValueChange={(owner) =>
                        ownership.mutate({
                          id: source.id,
                          field: key,
                          owner: owner === 'feed' ? owner : 'merchant',
                        })
                      }
                    />
                  </TableCell>
                </tr>
              ))}
            </tbody>
          </Table>
        </Card>
      ))}
    </div>
  )
}
