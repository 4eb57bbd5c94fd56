/*
 * Lets an operator add, rename, switch on or off and delete the preset rejection reasons. The
 * panel loads the list once and hands a reason to each row; a row saves a rename when its input
 * loses focus and the switch on click. All writes invalidate the list query, so what is shown
 * comes from the reloaded rows, except for text still being typed, which a row keeps to itself.
 */
import { useQuery } from '@tanstack/react-query'
import { ListX, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import {
  createRejectionReason,
  deleteRejectionReason,
  type RejectionReason,
  rejectionReasonsQuery,
  updateRejectionReason,
} from './onboarding-service'

/**
 * Trims but has no minimum length, so an empty label passes here and the submit handler has to
 * stop it.
 */
const schema = z.object({ label: z.string().trim() })
const invalidates = [rejectionReasonsQuery.queryKey]

function ReasonRow({ reason }: { reason: RejectionReason }) {
  const { confirm, dialog } = useConfirmDialog()
  // Null means untouched, and the input then follows the stored label through reloads. An empty
  // string is different: the operator has cleared the box, and it must stay cleared while they
  // type.
  const [typed, setTyped] = useState<string | null>(null)
  const update = useAppMutation({
    mutationFn: updateRejectionReason,
    invalidates,
    errorToast: 'Update failed',
  })
  const remove = useAppMutation({
    mutationFn: deleteRejectionReason,
    invalidates,
    errorToast: 'Delete failed',
  })
  // The switch saves it too: its click follows the blur before the list has reloaded.
  const label = typed?.trim() || reason.label
  // Runs on blur. A blank box falls back to the stored label, so typing '  ' over 'Blurry' saves
  // nothing and brings 'Blurry' back. A real change clears `typed` on success alone, so a failed
  // save keeps the operator's words in the box.
  function rename() {
    if (label === reason.label) setTyped(null)
    else update.mutate({ id: reason.id, label }, { onSuccess: () => setTyped(null) })
  }
  async function askToDelete() {
    const question = { title: 'Delete reason preset?', message: `“${label}” is no longer offered.` }
    if (await confirm({ ...question, confirmLabel: 'Delete', tone: 'danger', undo: null }))
      remove.mutate(reason.id)
  }
  // The switch adds the label to its update just when it differs from the stored one; spreading
  // false adds nothing. With 'Blurry' untouched it sends `{ id, is_active: false }`, so a rename
  // made elsewhere in the meantime is not overwritten.
  return (
    <li className="flex flex-wrap items-center justify-end gap-2">
      <Input
        aria-label="Reason"
        className="min-w-0 flex-1 basis-64"
        value={typed ?? reason.label}
        onValueChange={setTyped}
        onBlur={rename}
      />
      <Button
        className="w-24 shrink-0"
        onClick={() =>
          update.mutate({
            id: reason.id,
            is_active: !reason.is_active,
            ...(label !== reason.label && { label }),
          })
        }
      >
        <StatusBadge tone={reason.is_active ? 'success' : 'neutral'}>
          {reason.is_active ? 'Active' : 'Inactive'}
        </StatusBadge>
      </Button>
      <IconButton label="Delete reason" icon={<Trash2 />} busy={remove.isPending} onClick={askToDelete} />
      {dialog}
    </li>
  )
}

export function RejectionReasonsPanel() {
  const query = useQuery(rejectionReasonsQuery)
  // Puts a new reason last: orders 0, 1 and 4 give 5. The -1 covers an empty or still loading
  // list, where the result is 0; without it Math.max of nothing would be -Infinity.
  const nextOrder = Math.max(-1, ...(query.data ?? []).map(({ sort_order }) => sort_order)) + 1
  const add = useAppMutation({ mutationFn: createRejectionReason, invalidates, errorToast: 'Add failed' })
  // Supplies the id of the row to be created. It is renewed after a successful add, so that the
  // next reason gets an id of its own even if it has the same words.
  const retry = useRetryKey()
  const form = useZodForm({
    schema,
    defaultValues: { label: '' },
    // mutateAsync rejects when the add fails, which skips the two lines after it: the key is not
    // renewed and the typed label stays in the form for another try.
    onSubmit: async ({ label }): Promise<void> => {
      if (!label) return
      await add.mutateAsync({ id: retry.keyFor(label), label, sort_order: nextOrder })
      retry.renew()
      form.discard()
    },
  })
  return (
    <div className="flex max-w-2xl flex-col gap-4">
      <p className="text-ink-soft text-sm">
        Presets offered when rejecting a listing item or an entire listing. Reviewers can still type a custom
        reason.
      </p>
      <Form form={form} className="flex-row gap-2">
        <TextField
          form={form}
          name="label"
          label="New reason"
          hideLabel
          placeholder="e.g. Prohibited product category"
          className="flex-1"
        />
        <Button
          type="submit"
          variant="primary"
          icon={<Plus />}
          busy={add.isPending}
          disabled={!form.watch('label').trim()}
        >
          Add
        </Button>
      </Form>
      <QueryState
        query={query}
        errorTitle="Failed to load reasons"
        empty={
          <EmptyState
            icon={<ListX />}
            title="No reason presets yet"
            description="Add a preset above so reviewers can pick a reason quickly."
          />
        }
      >
        {(reasons) => (
          <ul className="flex flex-col gap-5 sm:gap-2">
            {reasons.map((reason) => (
              <ReasonRow key={reason.id} reason={reason} />
            ))}
          </ul>
        )}
      </QueryState>
    </div>
  )
}
