/*
 * Shows the signed-in developer their OAuth clients and the submissions behind them. One query
 * supplies both lists: live clients go in a section at the top, and submissions that aren't
 * approved go in a list below. The panel for creating or editing an application sits between them,
 * and local state decides whether it is open and for which application. Buttons in the header, the
 * empty state and each card only set that state.
 */
import { useQuery } from '@tanstack/react-query'
import { AppWindow, Plus } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { ConnectApplication } from '@/services/connect/records'
import { ApplicationCard } from '@/shared/connect/application-card'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { ApplicationPanel } from './application-panel'
import { myAppsQuery } from './apps-service'
import { ConnectClientCard } from './connect-client-card'

export default function DeveloperAppsPage() {
  const { user } = useAuth()
  const timeZone = useStoreTimezone()
  const query = useQuery(myAppsQuery(user?.id ?? ''))
  // Three cases in one value: `null` is closed, `{ editing: null }` is open for a new application,
  // and `{ editing: application }` is open for that one. The wrapper object is what tells "closed"
  // from "new".
  const [panel, setPanel] = useState<{ editing: ConnectApplication | null } | null>(null)
  // Holds one id, so at most one card is open: expanding B closes A, and toggling the open card
  // sets `null`.
  const [expandedId, setExpandedId] = useState<string | null>(null)
  // Empty until the query has data, so the page starts with the heading for developers without
  // clients and changes once some arrive.
  const clients = query.data?.clients ?? []
  const hasClients = clients.length > 0
  // Approved submissions are dropped here, whatever the client list holds. Of one approved, one
  // pending and one rejected, two stay.
  const applications = query.data?.applications.filter(({ status }) => status !== 'approved') ?? []

  // Used in the header and again in the empty state. Pressed while an application is being edited,
  // it changes the panel's key from that id to `new`, so the form is mounted afresh and keeps
  // nothing of the other.
  const add = (
    <Button
      variant={panel ? 'secondary' : 'primary'}
      icon={<Plus />}
      onClick={() => setPanel({ editing: null })}
    >
      New Application
    </Button>
  )
  // The header and panel stand outside `QueryState`, so they don't depend on how the load went.
  // The empty state needs no submissions, no clients and a closed panel.
  return (
    <div className="mx-auto flex max-w-3xl flex-col gap-4">
      {hasClients && (
        <section className="mb-6 flex flex-col gap-4">
          <PageHeader
            title="Live Integrations"
            description="Your approved OAuth clients. Keep your client secrets secure — never commit them to source control."
          />
          {clients.map((client) => (
            <ConnectClientCard key={client.client_id} client={client} />
          ))}
        </section>
      )}
      <PageHeader
        title={hasClients ? 'Applications' : 'My OAuth Applications'}
        description={
          hasClients ? 'Pending and rejected submissions' : 'Register your app to use Login with MV.'
        }
        actions={add}
      />
      {panel && user && (
        <ApplicationPanel
          key={panel.editing?.id ?? 'new'}
          user={user}
          editing={panel.editing}
          onClose={() => setPanel(null)}
        />
      )}
      <QueryState
        query={query}
        errorTitle="Failed to load"
        loading={
          <p role="status" className="py-10 text-center text-ink-faint text-sm">
            Loading…
          </p>
        }
        isEmpty={applications.length === 0 && !hasClients && !panel}
        empty={
          <EmptyState
            className="rounded-xl border border-line-strong border-dashed"
            icon={<AppWindow />}
            title="No applications yet"
            description="Create your first OAuth app to start integrating with merchant stores."
            action={firstStep(add, 'Create your first app')}
          />
        }
      >
        {() =>
          applications.map((application) => (
            <ApplicationCard
              key={application.id}
              application={application}
              submitted={`Submitted ${formatStoreDate(application.created_at, timeZone)}`}
              pendingLabel="Pending review"
              reasonLabel="Rejected:"
              actions={
                <Button size="sm" onClick={() => setPanel({ editing: application })}>
                  Edit
                </Button>
              }
              isExpanded={expandedId === application.id}
              onToggle={() => setExpandedId(expandedId === application.id ? null : application.id)}
            />
          ))
        }
      </QueryState>
    </div>
  )
}
