/*
 * Shows one merchant of the agency, with order figures, a form for its status and its commerce
 * model. The id from the address and the current agency select the detail, and an empty result
 * becomes a "not found" state. Everything in the loaded detail sits inside ManagersOnly, while
 * loading and errors are handled outside it. Parts that need a store appear only once the merchant
 * has one.
 */
import { useQuery } from '@tanstack/react-query'
import { Link, useParams } from 'react-router'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatAmount } from '@/foundation/money/format-amount'
import { SelectField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { BackToList } from '@/shared/lists/back-to-list'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge } from '@/ui/badge'
import { Button, buttonStyles } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { CommerceModelCard } from './commerce-model-card'
import {
  type AgencyClient,
  type AgencyClientDetail,
  clientDetailQuery,
  clientsKey,
  upsertAgencyClient,
} from './merchants-service'

const STATUSES = [
  { value: 'active', label: 'Active' },
  { value: 'archived', label: 'Archived' },
]

/**
 * Accepts any string; only the options of the select narrow it to active or archived.
 */
const schema = z.object({ status: z.string() })

function StatusCard({ client }: { client: AgencyClient }) {
  // Sends just the status with the two ids. The key to invalidate is made from the agency id
  // alone, so it is not specific to this merchant.
  const save = useAppMutation({
    mutationFn: ({ status }: z.output<typeof schema>) =>
      upsertAgencyClient({ agency_id: client.agency_id, client_id: client.id, status }),
    invalidates: [clientsKey(client.agency_id)],
    successToast: 'Merchant updated',
    errorToast: 'Save failed',
  })
  // A missing status is shown as active, so saving it untouched sends 'active'. Passing values
  // instead of defaultValues lets the form follow the client when it is loaded again.
  const form = useZodForm({
    schema,
    values: { status: client.status ?? 'active' },
    onSubmit: save.mutateAsync,
  })
  // The note tests store_id first: an archived merchant with a store still reads the text about
  // apps. Without a store, 'archived' leads to the advice to invite again, and any other status
  // counts as an invitation still open.
  return (
    <Card>
      <Form form={form} className="sm:flex-row sm:items-end">
        <SelectField form={form} name="status" label="Status" options={STATUSES} className="sm:w-48" />
        <Button type="submit" variant="primary" busy={save.isPending}>
          Save changes
        </Button>
      </Form>
      <p className="mt-3 text-ink-faint text-xs">
        {client.store_id
          ? 'Archiving a merchant switches your apps off in its store. Making it active again doesn’t switch them back on. The store stays with you; if it is to leave you, write to us under Support.'
          : client.status === 'archived'
            ? 'This merchant has no store with you. To send them an invitation, invite them again under Merchants.'
            : 'Archiving a merchant who has not joined yet ends the invitation. To send a new one, invite them again.'}
      </p>
    </Card>
  )
}

function Detail({ client, store, consumption, conversion_request }: AgencyClientDetail) {
  // A disabled fieldset switches off the buttons and fields inside it, but not links, so members
  // can still read the page and leave it.
  return (
    <ManagersOnly className="flex flex-col gap-4">
      <PageHeader
        back={<BackToList to="/agency/clients">Merchants</BackToList>}
        title={client.name}
        description={[
          client.contact_email,
          store?.store_name ?? (client.status !== 'archived' && 'awaiting accept'),
        ]
          .filter(Boolean)
          .join(' · ')}
        actions={
          store && (
            <StatusBadge tone={store.is_active ? 'success' : 'neutral'}>
              {store.is_active ? 'active' : 'inactive'}
            </StatusBadge>
          )
        }
      />
      {store && (
        <StatGrid>
          <StatCard label="Paid orders" value={consumption.orders.order_count} />
          <StatCard
            label="Revenue"
            value={formatAmount(consumption.orders.revenue, store.currency)}
            detail={store.b2b_enabled ? 'In store, online and wholesale' : 'In store and online'}
          />
        </StatGrid>
      )}
      <StatusCard client={client} />
      {store && <CommerceModelCard store={store} request={conversion_request} />}
    </ManagersOnly>
  )
}

export default function AgencyMerchantDetailPage() {
  const { clientId = '' } = useParams()
  const query = useQuery(clientDetailQuery(useAgency().agency.id, clientId))
  // The lock belongs inside the loaded detail: around QueryState it would also disable the button
  // that loads the page again after a failure.
  return (
    <QueryState
      query={query}
      loading={<PageSkeleton statCards={2} body="none" />}
      errorTitle="Could not load this merchant"
    >
      {(detail) =>
        detail ? (
          <Detail {...detail} />
        ) : (
          <EmptyState
            title="Merchant not found, or you don't have access."
            action={
              <Link to="/agency/clients" className={buttonStyles()}>
                ← Back to merchants
              </Link>
            }
          />
        )
      }
    </QueryState>
  )
}
