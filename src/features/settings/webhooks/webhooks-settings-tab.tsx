/*
 * Lets permitted users manage a store's webhook endpoints and look through its event log. The
 * exported tab checks permissions and mounts WebhooksSettings after that check passes, so the
 * endpoint query does not start for others. WebhooksSettings holds the state that the parts share:
 * the open form, the newest signing secret and the expanded card. A secret travels from the form's
 * onSecret into that state, which feeds a dialog until it is acknowledged and a banner above the
 * endpoint list.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Webhook } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { Notice } from '@/ui/notice'
import { TabPanel, Tabs } from '@/ui/tabs'
import { SectionHeading } from '../section-heading'
import { CodeBlock } from './code-views'
import { EndpointCard } from './endpoint-card'
import { EventLog } from './event-log'
import { WebhookSecretBanner, WebhookSecretDialog } from './signing-secret'
import { WebhookEndpointForm } from './webhook-endpoint-form'
import { endpointsQuery, type WebhookEndpoint } from './webhook-service'

/**
 * Shown to the reader as text and not run here. Slicing 2 and 3 characters removes 't=' and 'v1='
 * from the header parts. The HMAC covers the timestamp, a dot and the raw body, so a body that was
 * parsed and serialised again may not match. Lengths are compared first because timingSafeEqual
 * throws on buffers of different length.
 */
const SAMPLE = `const [t, v1] = req.headers['x-brellix-signature'].split(',')
const expected = Buffer.from(crypto.createHmac('sha256', secret).update(t.slice(2) + '.' + rawBody).digest('hex'))
const given = Buffer.from(v1.slice(3))
if (given.length !== expected.length || !crypto.timingSafeEqual(given, expected)) throw new Error('Invalid signature')`

function VerificationNote() {
  return (
    <section className="grid grid-cols-1 gap-1.5 text-sm">
      <h3 className="font-medium text-ink">Verifying signatures</h3>
      <p className="text-ink-soft">
        Every delivery includes{' '}
        <code className="wrap-anywhere font-mono text-ink text-xs">
          {'X-Brellix-Signature: t=<timestamp>,v1=<hmac_sha256>'}
        </code>
        . Verify it with the signing secret shown on endpoint creation.
      </p>
      <CodeBlock>{SAMPLE}</CodeBlock>
    </section>
  )
}

function WebhooksSettings() {
  // The first load's failure is left to QueryState. A failed refetch gets its own notice above the
  // list, because the endpoints loaded earlier can still be shown below it.
  const query = useQuery(endpointsQuery(useStoreId()))
  // The count turns 0 into undefined, so an empty list gets no number, just like one that has not
  // loaded.
  const tabs = [
    { value: 'endpoints', label: 'Endpoints', count: query.data?.length || undefined },
    { value: 'events', label: 'Event Log' },
  ] as const
  const [tab, setTab] = useTabParam(tabs)
  // Three states in one value: null is closed, an empty object opens the form for a new endpoint,
  // and an object with an endpoint opens it for editing.
  const [form, setForm] = useState<{ endpoint?: WebhookEndpoint } | null>(null)
  // The secret lives in this component's state and nowhere else here, so leaving the page loses
  // it. Marking it saved closes the dialog but keeps the banner, which is why isSaved is a flag
  // and the value is not simply reset to null.
  const [newest, setNewest] = useState<{ secret: string; isSaved: boolean } | null>(null)
  // Holds a single id, so opening one card closes the one before it.
  const [expandedId, setExpandedId] = useState<string | null>(null)

  function showTab(next: typeof tab) {
    setTab(next)
    // Coming back to the endpoints reloads them, since background deliveries may have changed
    // their success and failure fields meanwhile.
    if (next === 'endpoints') void query.refetch()
  }

  function toggleDetails(id: string) {
    setExpandedId(id === expandedId ? null : id)
    // expandedId is still the value from this render, in spite of the setter above. With A open,
    // clicking B expands B and refetches; clicking A again collapses it without a request.
    if (id !== expandedId) void query.refetch()
  }

  return (
    <div className="flex flex-col gap-5">
      <SectionHeading
        title="Webhooks"
        description="Receive real-time event notifications when orders, payments, customers, and more change state in your store."
        actions={
          tab === 'endpoints' && (
            <Button variant="primary" icon={<Plus />} onClick={() => setForm({})}>
              Add Endpoint
            </Button>
          )
        }
      />
      <VerificationNote />
      <Tabs label="Webhooks" items={tabs} value={tab} onValueChange={showTab}>
        <TabPanel value="endpoints">
          <div className="flex flex-col gap-3">
            {newest && <WebhookSecretBanner key={newest.secret} secret={newest.secret} />}
            {query.isRefetchError && <Notice tone="danger">Failed to load endpoints</Notice>}
            <QueryState
              query={query}
              loading={<ListRowsSkeleton rows={3} />}
              errorTitle="Failed to load endpoints"
              empty={
                <EmptyState
                  icon={<Webhook />}
                  title="No webhook endpoints yet"
                  description="Add an endpoint to start receiving real-time event notifications."
                  action={<Button onClick={() => setForm({})}>Add your first endpoint</Button>}
                />
              }
            >
              {(endpoints) => (
                <ul className="flex flex-col gap-2">
                  {endpoints.map((endpoint) => (
                    <EndpointCard
                      key={endpoint.id}
                      endpoint={endpoint}
                      isExpanded={endpoint.id === expandedId}
                      onToggle={() => toggleDetails(endpoint.id)}
                      onEdit={() => setForm({ endpoint })}
                    />
                  ))}
                </ul>
              )}
            </QueryState>
          </div>
        </TabPanel>
        <TabPanel value="events">
          <EventLog />
        </TabPanel>
      </Tabs>
      {form && (
        <WebhookEndpointForm
          endpoint={form.endpoint}
          onSecret={(secret) => setNewest({ secret, isSaved: false })}
          onClose={() => setForm(null)}
        />
      )}
      {newest && !newest.isSaved && (
        <WebhookSecretDialog secret={newest.secret} onDone={() => setNewest({ ...newest, isSaved: true })} />
      )}
    </div>
  )
}

export function WebhooksSettingsTab() {
  const { hasAnyPermission, loading } = usePermissions()
  // Checked before the permissions, so a permitted user does not see the refusal notice flash
  // while they load.
  if (loading) return <ListRowsSkeleton />
  if (hasAnyPermission('manage_settings', 'manage_integrations')) return <WebhooksSettings />
  return (
    <Notice title="Webhooks">
      Only those who manage the store's settings or integrations can see its webhooks.
    </Notice>
  )
}
