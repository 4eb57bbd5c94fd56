/*
 * Lets an agency publish a specification of its API and edit the texts in it. One query supplies
 * the card, and one mutation serves both the publish switch and the text form, telling the two
 * apart by the shape of the change. Text edits are merged with the stored texts before they are
 * sent, whereas the switch is sent alone. The body moves through three states: no specification
 * URL yet, switched off, and published with an edit form on request.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextareaField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { optionalText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Skeleton } from '@/ui/skeleton'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { CopyField } from '../copy-field'
import { FailureNotice } from '../failure-notice'
import { ManagersOnly } from '../managers-only'
import {
  type ApiTexts,
  agencyApiClientQuery,
  getAgencyApiClient,
  setAgencyApiClient,
} from './integrations-service'

/**
 * The keys match the form's input names and the texts sent to the backend, so a new text needs an
 * entry here, in the default values and as an input.
 */
const schema = z.object({
  api_title: optionalText(),
  api_description: optionalText(),
  support_email: optionalText(),
  support_url: optionalText(),
  terms_url: optionalText(),
  keys_location: optionalText(),
})

interface TextsFormProps {
  stored: ApiTexts
  /**
   * Hands up both the edited texts and those the form opened with, because the merge compares the
   * two.
   */
  onSubmit: (edit: { texts: ApiTexts; seen: ApiTexts }) => unknown
  onCancel: () => void
}

/**
 * Mounted only while editing, so each opening starts from the texts loaded by then.
 */
function TextsForm({ stored, onSubmit, onCancel }: TextsFormProps) {
  // The card reloads around the open form.
  const [seenSpecification] = useState(stored)
  // Text inputs need a string, so a missing text starts as a blank field.
  const form = useZodForm({
    schema,
    defaultValues: {
      api_title: stored.api_title ?? '',
      api_description: stored.api_description ?? '',
      support_email: stored.support_email ?? '',
      support_url: stored.support_url ?? '',
      terms_url: stored.terms_url ?? '',
      keys_location: stored.keys_location ?? '',
    },
    onSubmit: (texts) => onSubmit({ texts, seen: seenSpecification }),
  })
  return (
    <Form form={form}>
      <p>
        Written once and applied every time someone reads your specification — there is nothing to download or
        re-upload. Blank fields use a sensible default.
      </p>
      <TextField form={form} name="api_title" label="Name" placeholder="Northwind Commerce API" />
      <TextareaField form={form} name="api_description" label="Description" rows={6} />
      <div className="grid gap-4 sm:grid-cols-3">
        <TextField
          form={form}
          name="support_email"
          type="email"
          label="Support email"
          placeholder="developers@youragency.com"
        />
        <TextField
          form={form}
          name="support_url"
          type="url"
          label="Support page"
          placeholder="https://youragency.com/support"
        />
        <TextField
          form={form}
          name="terms_url"
          type="url"
          label="Terms page"
          placeholder="https://youragency.com/terms"
        />
      </div>
      <TextField
        form={form}
        name="keys_location"
        label="Where merchants get their keys"
        placeholder="Generate API keys from your dashboard under Integrations."
      />
      <div className="flex gap-2">
        <Button type="submit" variant="primary" busy={form.isSubmitting}>
          Save
        </Button>
        <Button onClick={onCancel}>Cancel</Button>
      </div>
    </Form>
  )
}

export function ApiSpecificationCard({ agencyId }: { agencyId: string }) {
  const query = useQuery(agencyApiClientQuery(agencyId))
  const [isEditing, setIsEditing] = useState(false)
  const save = useAppMutation({
    // A change with a texts key is a form edit: its merge is given a direct read of the backend,
    // not the query's cached copy. A switch change such as { enabled: true } goes out unaltered
    // and carries no texts, so it cannot overwrite them with old ones.
    mutationFn: async (change: { enabled: boolean } | { texts: ApiTexts; seen: ApiTexts }) =>
      setAgencyApiClient(
        agencyId,
        'texts' in change
          ? await mergedRecord(change.texts, change.seen, () => getAgencyApiClient(agencyId))
          : change,
      ),
    invalidates: [agencyApiClientQuery(agencyId).queryKey],
    errorToast: false,
    // Runs only when the save succeeds, so after a failure the form stays open and the notice
    // shows the error.
    onSuccess: () => setIsEditing(false),
  })
  // The switch reads as off while the query loads, and stays disabled until the agency has an API
  // host. The notice at the bottom serves the switch and the form alike, as both use the same
  // mutation.
  return (
    <Card
      title="Your API specification"
      description={
        <span className="block max-w-2xl">
          Publish a specification of your API, on your own domain, so your merchants’ developers build against
          your platform rather than anyone else’s. It stays current on its own.
        </span>
      }
      actions={
        <ManagersOnly>
          <ToggleSwitch
            aria-label="Publish your API specification"
            checked={query.data?.enabled ?? false}
            disabled={!query.data?.api_host}
            busy={save.isPending}
            onCheckedChange={(enabled) => save.mutate({ enabled })}
          />
        </ManagersOnly>
      }
    >
      <div className="flex flex-col gap-3 text-ink-soft text-sm">
        <QueryState
          query={query}
          loading={<Skeleton className="h-5" />}
          errorTitle="Could not load your API specification"
        >
          {({ enabled, spec_url, ...texts }) => {
            // Tested before enabled, so an agency with no URL gets this message even when the flag
            // is already on.
            if (!spec_url) return <p>This becomes available once your API domain is set up.</p>
            if (!enabled)
              return (
                <p>
                  Turn this on and we’ll email you the URL and a ready-made workflow for publishing your own
                  client library.
                </p>
              )
            // The form takes the place of its own button while open. The texts passed to it still
            // include api_host, but its defaults name the six texts one by one, so the host is not
            // among the edited values.
            return (
              <>
                <CopyField
                  label="Your specification"
                  value={spec_url}
                  hint="We emailed you a ready-made workflow for publishing a client library under your own name. You publish it, with your own token — we never hold a credential that could release code as you."
                />
                {isEditing ? (
                  <TextsForm
                    stored={texts}
                    onSubmit={save.mutateAsync}
                    onCancel={() => setIsEditing(false)}
                  />
                ) : (
                  <ManagersOnly>
                    <Button className="self-start" onClick={() => setIsEditing(true)}>
                      Edit what it says
                    </Button>
                  </ManagersOnly>
                )}
              </>
            )
          }}
        </QueryState>
        <FailureNotice error={save.error} fallback="Could not save." />
      </div>
    </Card>
  )
}
