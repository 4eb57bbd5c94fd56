/*
 * Lets the user settle edits that collide with somebody else's. The component hands its ask
 * function to the merging code; a call with the names of the fields opens the dialog, and the
 * button pressed settles that request with 'mine', 'theirs' or null for going back.
 */
import { useEffect } from 'react'
import { capitalize, humanizeSnakeCase } from '@/foundation/text/words'
import { answerConflicts, type ConflictChoice } from '@/shared/forms/merged-edits'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { useRequest } from '@/ui/use-request'

/** Mounted once: asks whose version stays when two people have changed the same field of a record. */
export default function EditConflictQuestion() {
  const { request, ask, settle } = useRequest<string[], ConflictChoice | null>(null)
  useEffect(() => answerConflicts(ask), [ask])
  if (!request) return null
  // A trailing _id is cut from a name, so customer_id is listed as "Customer". Closing the dialog
  // counts as going back, so neither version is chosen by accident.
  return (
    <Dialog
      role="alertdialog"
      size="sm"
      title="Somebody else has changed this meanwhile"
      description={
        <>
          <p>You have both edited:</p>
          <ul className="my-2 list-disc pl-5 text-ink">
            {request.map((field) => (
              <li key={field}>{capitalize(humanizeSnakeCase(field.replace(/_id$/, '')))}</li>
            ))}
          </ul>
          <p>Saving yours replaces theirs. If you keep theirs, the rest of what you changed is saved.</p>
        </>
      }
      onClose={() => settle(null)}
      footer={
        <>
          <Button data-autofocus onClick={() => settle(null)}>
            Go back
          </Button>
          <Button onClick={() => settle('theirs')}>Keep theirs</Button>
          <Button variant="danger" onClick={() => settle('mine')}>
            Save mine
          </Button>
        </>
      }
    />
  )
}
