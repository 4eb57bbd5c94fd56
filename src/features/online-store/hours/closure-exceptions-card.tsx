/*
 * Lists the dates on which the online store departs from its weekly hours, and lets the merchant
 * add or delete them. The card owns the query and the delete mutation, while the dialog owns the
 * form and the add mutation. Both mutations invalidate the `closure-exceptions` key, which is how
 * the list catches up after a change.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarOff, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  closureExceptionsQuery,
  OnlineStoreSettingsService,
} from '@/services/online-store/online-store-settings-service'
import { formatDate } from '@/services/online-store/opening-hours'
import { DateField, SelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ExceptionsHelp } from './help-panels'

/**
 * The values must match the enum in `schema`, or a choice offered here would fail validation.
 */
const TYPES = [
  { value: 'closed', label: 'Closed' },
  { value: 'special_hours', label: 'Special Hours' },
]

/**
 * `exception_type` starts as a plain string and is then narrowed by the enum. The select field can
 * therefore work with strings, while the submitted output is typed as one of the two values.
 */
const schema = z.object({
  exception_date: requiredText('Date is required'),
  exception_type: z.string().pipe(z.enum(['closed', 'special_hours'])),
  reason: optionalText(),
  open_time: optionalText(),
  close_time: optionalText(),
})

export function ClosureExceptionsCard() {
  const query = useQuery(closureExceptionsQuery(useStoreId()))
  // Set from two places: the card's header button and the button in the empty state.
  const [isAdding, setIsAdding] = useState(false)
  // The input is the bare exception id. The list compares `pendingInput` with each row's id, so
  // just the row being deleted shows as busy.
  const remove = useStoreMutation({
    mutationFn: (storeId, id: string) => OnlineStoreSettingsService.deleteClosureException(id, storeId),
    invalidates: [['closure-exceptions']],
    successToast: 'Exception deleted',
    errorToast: 'Failed to delete exception',
  })
  const { confirmDelete, dialog } = useConfirmDialog()
  // Waits for the merchant's answer and deletes only on a yes. `day` is the formatted date and
  // serves the question alone; the deletion itself goes by id.
  const askToDelete = async (id: string, day: string) => {
    const effect = 'Your usual hours hold on that day.'
    if (await confirmDelete(`the exception for ${day}`, { effect, permanent: true })) remove.mutate(id)
  }

  // A row shows its times only for special hours with both ends filled in. An exception of 10:00
  // to 14:00 reads "10:00 - 14:00", while one with a missing or empty time shows just its badge
  // and reason.
  return (
    <Card
      title="Closure Exceptions"
      actions={
        <Button size="sm" icon={<Plus />} onClick={() => setIsAdding(true)}>
          Add Exception
        </Button>
      }
    >
      <QueryState
        query={query}
        loading={<ListRowsSkeleton rows={2} />}
        errorTitle="Failed to load closure exceptions"
        empty={
          <EmptyState
            icon={<CalendarOff />}
            title="No closure exceptions configured"
            action={<Button onClick={() => setIsAdding(true)}>Add Your First Exception</Button>}
          />
        }
      >
        {(exceptions) => (
          <ul className="divide-y divide-line-soft">
            {exceptions.map(({ id, exception_date, exception_type, reason, open_time, close_time }) => (
              <li key={id} className="flex items-center gap-2 py-2.5 text-sm">
                <div className="min-w-0 flex-1">
                  <p className="flex flex-wrap items-center gap-x-2 font-medium">
                    {formatDate(exception_date, 'long')}
                    {exception_type === 'closed' ? (
                      <Badge tone="danger">CLOSED</Badge>
                    ) : (
                      <Badge tone="warning">SPECIAL HOURS</Badge>
                    )}
                  </p>
                  <p className="text-ink-soft">{reason || 'No reason specified'}</p>
                  {exception_type === 'special_hours' && open_time && close_time && (
                    <p className="text-ink-soft tabular-nums">{`${open_time} - ${close_time}`}</p>
                  )}
                </div>
                <IconButton
                  label="Delete exception"
                  icon={<Trash2 />}
                  busy={remove.pendingInput === id}
                  onClick={() => askToDelete(id, formatDate(exception_date, 'long'))}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryState>
      <ExceptionsHelp />
      {isAdding && <ExceptionDialog onClose={() => setIsAdding(false)} />}
      {dialog}
    </Card>
  )
}

/**
 * Mounted only while the card's `isAdding` is true, so each opening begins with blank fields and a
 * new id.
 */
function ExceptionDialog({ onClose }: { onClose: () => void }) {
  // `newId` is passed uncalled, so React runs it once when the dialog mounts. If saving fails and
  // the merchant submits again, the same id is sent, and the second attempt still stands for the
  // same exception.
  const [id] = useState(newId)
  const add = useStoreMutation({
    // The form has no id field, so the id is added here. It comes after the spread and would win
    // over a field of the same name.
    mutationFn: (storeId, fields: z.output<typeof schema>) =>
      OnlineStoreSettingsService.addClosureException(storeId, { ...fields, id }),
    invalidates: [['closure-exceptions']],
    onClose,
    successToast: 'Closure exception added',
    errorToast: 'Failed to add closure exception',
  })
  // The defaults are empty strings rather than undefined, which keeps the inputs controlled from
  // the first render. `mutateAsync` returns a promise, so the form can tell when the save has
  // ended or failed.
  const form = useZodForm({
    schema,
    defaultValues: {
      exception_date: '',
      exception_type: 'closed',
      reason: '',
      open_time: '',
      close_time: '',
    },
    onSubmit: add.mutateAsync,
  })
  // `watch` renders the dialog again when the type changes. It starts false because the default
  // type is closed; choosing special hours brings in the two time fields and drops the hint about
  // closed days.
  const hasHours = form.watch('exception_type') === 'special_hours'
  return (
    <FormDialog form={form} title="Add Closure Exception" submitLabel="Add Exception" onClose={onClose}>
      <DateField form={form} name="exception_date" label="Date" required />
      <SelectField
        form={form}
        name="exception_type"
        label="Type"
        options={TYPES}
        hint={
          hasHours
            ? undefined
            : 'Nobody can order online on this day, even if you accept orders when closed. Customers who have ordered for it aren’t told: write to them under Orders.'
        }
      />
      <TextField form={form} name="reason" label="Reason" placeholder="e.g., Public Holiday" />
      {hasHours && (
        <div className="grid grid-cols-2 gap-4">
          <TextField form={form} name="open_time" label="Open Time" type="time" />
          <TextField form={form} name="close_time" label="Close Time" type="time" />
        </div>
      )}
    </FormDialog>
  )
}
