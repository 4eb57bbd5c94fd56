/*
 * Shows the posted incidents a page at a time and lets an operator post, edit, resolve and delete
 * them. The editing state decides what is open: null for nothing, an id alone for a new post above
 * the list, an id with its incident for an editor in place of that row. As there is one such
 * state, opening another editor replaces the current one. The mutations name the list query for
 * invalidation, and the count of emailed subscribers that a save or a resolve returns picks the
 * toast text.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, Megaphone, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PaginationFooter } from '@/ui/pagination-footer'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { IncidentEditor } from './incident-editor'
import { EMPTY_INCIDENT_FORM, type IncidentForm, incidentFormOf } from './incident-form'
import { IncidentRow } from './incident-row'
import {
  deleteStatusIncident,
  incidentsQuery,
  listStatusIncidents,
  postStatusIncident,
  type StatusIncident,
  updateStatusIncident,
} from './incidents-service'

/**
 * With 20 incidents the list splits into pages of 8, 8 and 4.
 */
const INCIDENTS_PAGE_SIZE = 8
const NOBODY_EMAILED = 'No subscribers were emailed.'

export function IncidentsPanel() {
  const query = useQuery(incidentsQuery)
  const list = useListState({ filters: {}, pageSize: INCIDENTS_PAGE_SIZE })
  // Without an incident, a new one with this id.
  const [editing, setEditing] = useState<{ id: string; incident?: StatusIncident } | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  const invalidates = [incidentsQuery.queryKey]

  const save = useAppMutation({
    mutationFn: async ({
      id,
      form,
      incident,
    }: {
      id: string
      form: IncidentForm
      incident?: StatusIncident
    }) => {
      // The id was made when the editor opened, so a second try after a failed save goes out under
      // the same id.
      if (!incident) return postStatusIncident({ ...form, id })
      // Fetches the list afresh instead of using the cached one. It holds the newest 100 rows, so
      // an incident that is gone or older falls back to the copy taken when Edit was clicked.
      const readAgain = async () => (await listStatusIncidents()).find((one) => one.id === id) ?? incident
      // Three things go in: what was typed, the incident as it stood when editing began, and a way
      // to read the current row.
      return updateStatusIncident(id, await mergedEdits(form, incident, readAgain))
    },
    invalidates,
    // The second argument holds the variables of the call, where incident is set for an update and
    // missing for a post. A count of 0 can also mean that the notification failed, since the
    // service turns that failure into 0.
    successToast: ({ emailed }, { incident }) => ({
      title: incident ? 'Incident updated' : 'Incident posted',
      description:
        emailed > 0 ? 'Subscribers have been emailed and the status page is updated.' : NOBODY_EMAILED,
    }),
    errorToast: 'Could not save incident',
    // Runs on success only, so a failed save leaves the editor open.
    onSuccess: () => setEditing(null),
  })
  const resolve = useAppMutation({
    // Sends the status alone, so the other form fields keep what the row holds.
    mutationFn: ({ id }: StatusIncident) => updateStatusIncident(id, { status: 'resolved' }),
    invalidates,
    successToast: ({ emailed }) => ({
      title: 'Incident resolved',
      description: emailed > 0 ? 'Subscribers notified.' : NOBODY_EMAILED,
    }),
    errorToast: 'Could not resolve',
  })
  const remove = useAppMutation({
    mutationFn: deleteStatusIncident,
    invalidates,
    successToast: 'Incident deleted',
    errorToast: 'Could not delete',
  })

  // Nothing is deleted until confirm resolves to a truthy value. The dialog element that belongs
  // to it is rendered at the end of the card.
  const askToDelete = async (id: string) => {
    const message = 'It disappears from this list for every operator.'
    if (
      await confirm({
        title: 'Delete incident?',
        message,
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: null,
      })
    )
      remove.mutate(id)
  }
  // Called as a plain function, not rendered as a component: a component defined in here would be
  // a new type on each render, and React would remount the editor and drop the typed text.
  const editor = (id: string, initial: IncidentForm, incident?: StatusIncident) => (
    <IncidentEditor
      initial={initial}
      onSave={(form) => save.mutateAsync({ id, form, incident })}
      onCancel={() => setEditing(null)}
    />
  )
  // Resolve is disabled while a save or another resolve is pending, so this panel doesn't start it
  // on top of either.
  const actionsOf = (incident: StatusIncident) => (
    <>
      {incident.status !== 'resolved' && (
        <Button
          size="sm"
          data-deliberate
          disabled={save.isPending || resolve.isPending}
          onClick={() => resolve.mutate(incident)}
        >
          Resolve
        </Button>
      )}
      <Button size="sm" onClick={() => setEditing({ id: incident.id, incident })}>
        Edit
      </Button>
      <IconButton label="Delete" icon={<Trash2 />} size="sm" onClick={() => void askToDelete(incident.id)} />
    </>
  )
  // Counts over the whole loaded list, not the visible page. Until data arrives it is 0, which
  // hides the badge.
  const active = query.data?.filter(({ status }) => status !== 'resolved').length ?? 0

  return (
    <Card
      title={
        <span className="flex items-center gap-2">
          <Megaphone aria-hidden="true" className="size-4 text-ink-faint" />
          Incidents & maintenance
          {active > 0 && <Badge tone="warning">{active} active</Badge>}
        </span>
      }
      actions={
        !editing && (
          <Button size="sm" icon={<Plus />} onClick={() => setEditing({ id: newId() })}>
            Post incident
          </Button>
        )
      }
    >
      <p className="text-ink-soft text-sm">
        Seen by operators only, independent of the automatic health checks. To tell merchants or agencies,
        send them a message.
      </p>
      {editing && !editing.incident && editor(editing.id, EMPTY_INCIDENT_FORM)}
      <QueryState
        query={query}
        empty={
          !editing && (
            <EmptyState
              icon={<CircleCheck className="text-success" />}
              title="No incidents posted."
              description="Post one when something needs explaining (outage, degradation, or scheduled maintenance)."
            />
          )
        }
      >
        {(incidents) => (
          <>
            <ul className="divide-y divide-line-soft">
              {list.pageOf(incidents).map((incident) => (
                <li key={incident.id}>
                  {editing?.incident && editing.id === incident.id ? (
                    editor(editing.id, incidentFormOf(editing.incident), editing.incident)
                  ) : (
                    <IncidentRow incident={incident} actions={actionsOf(incident)} />
                  )}
                </li>
              ))}
            </ul>
            <PaginationFooter {...list.pagination(incidents.length)} label="incidents" />
          </>
        )}
      </QueryState>
      {dialog}
    </Card>
  )
}
