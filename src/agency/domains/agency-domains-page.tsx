/*
 * Shows the host names of an agency: its included subdomain, a form for adding a custom domain,
 * and a card for each custom domain. One query feeds both the subdomain and the custom cards,
 * which are told apart by `kind`. Adding, refreshing and removing each invalidate that query, so a
 * new status or DNS record arrives through the reloaded list. The form and the custom cards are
 * wrapped in `ManagersOnly`; the subdomain card is not.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, CircleX, Clock, Plus, RefreshCw, Trash2 } from 'lucide-react'
import type { ReactNode } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Badge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { PageHeader } from '@/ui/page-header'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import {
  type AgencyDomain,
  addAgencyDomain,
  agencyDomainsQuery,
  refreshAgencyDomain,
  removeAgencyDomain,
} from './domains-service'

/**
 * The label is stored under `children` so that an entry can be spread straight into `Badge` as its
 * props.
 */
const STATUSES: Record<string, { children: string; tone: Tone; icon: ReactNode }> = {
  active: { children: 'Active', tone: 'success', icon: <CircleCheck /> },
  verifying: { children: 'Verifying', tone: 'brand', icon: <RefreshCw /> },
  pending: { children: 'Pending DNS', tone: 'warning', icon: <Clock /> },
  failed: { children: 'Failed', tone: 'danger', icon: <CircleX /> },
}

/**
 * A status without an entry in the table is shown as its raw text, with the badge's default look
 * and no icon.
 */
const DomainStatusBadge = ({ status }: { status: string }) => (
  <Badge {...(STATUSES[status] ?? { children: status })} />
)

const NOT_AVAILABLE = {
  title: 'Custom domains not available yet',
  description: 'Your subdomain works today; custom domains are being enabled.',
}

/**
 * Spaces around the host are dropped and capitals lowered before sending, so " APP " and "app"
 * reach the server as the same text.
 */
const schema = z.object({ host: z.string().trim().toLowerCase() })

function AddDomainCard({ agencyId }: { agencyId: string }) {
  // `onSuccess` refers to `form`, which is declared further down. That works because the callback
  // runs only after a request, long after the render has assigned it. The written `void` return
  // type matters as well: `form` takes its submit handler from `add`, and without the annotation
  // the two inferred types would depend on each other.
  const add = useAppMutation({
    mutationFn: ({ host }: z.output<typeof schema>) => addAgencyDomain(agencyId, host),
    invalidates: [agencyDomainsQuery(agencyId).queryKey],
    successToast: {
      title: 'Domain added',
      description: 'Add the DNS records shown, then verify.',
      variant: 'success',
    },
    // The reason for a failure is recognised by the message text, ignoring case. A message
    // containing "not_configured" or "not set up" gives the explanation that custom domains aren't
    // available yet, and anything else gives the short failure title. Rewording those messages on
    // the server would silently lose the explanation.
    errorToast: ({ message }) => (/not_configured|not set up/i.test(message) ? NOT_AVAILABLE : 'Add failed'),
    onSuccess: (): void => form.discard(),
  })
  const form = useZodForm({ schema, defaultValues: { host: '' }, onSubmit: add.mutateAsync })
  return (
    <Card title="Add your own domain">
      <Form form={form} className="sm:flex-row sm:items-end">
        <TextField
          form={form}
          name="host"
          label="Host name"
          placeholder="app.youragency.com"
          autoCapitalize="none"
          className="flex-1"
        />
        <Button
          type="submit"
          variant="primary"
          icon={<Plus />}
          busy={add.isPending}
          disabled={!form.watch('host')}
        >
          Add domain
        </Button>
      </Form>
    </Card>
  )
}

/**
 * Every card has its own pair of mutations, so a busy button concerns just that domain. While one
 * of the two runs, the button for the other is disabled, which keeps a refresh and a removal of
 * the same domain from overlapping. The DNS records are shown only while the domain isn't active
 * and has some.
 */
function CustomDomainCard({ id, agency_id, host, status, dcv_records }: AgencyDomain) {
  // Shared by both mutations; it is the key of the whole list, since the status shown here comes
  // from the list's row and not from a request's answer.
  const invalidates = [agencyDomainsQuery(agency_id).queryKey]
  const refresh = useAppMutation({
    mutationFn: () => refreshAgencyDomain(agency_id, id),
    invalidates,
    errorToast: 'Refresh failed',
  })
  const remove = useAppMutation({
    mutationFn: () => removeAgencyDomain(agency_id, id),
    invalidates,
    errorToast: 'Remove failed',
  })
  const { confirm, dialog } = useConfirmDialog()
  // Declining the question ends here without a request. The domain's `host` is part of the
  // message, so the user can see which of several cards the question belongs to.
  async function askToRemove() {
    if (
      await confirm({
        title: 'Remove domain',
        message: `Nobody reaches your console or your merchants’ under ${host} any more.`,
        confirmLabel: 'Remove',
        tone: 'danger',
        undo: 'You can add it again.',
      })
    )
      remove.mutate()
  }
  return (
    <Card>
      <div className="flex items-center gap-2">
        <h2 className="min-w-0 flex-1 break-words font-semibold text-ink">{host}</h2>
        <DomainStatusBadge status={status} />
        <IconButton
          label="Refresh status"
          icon={<RefreshCw />}
          busy={refresh.isPending}
          disabled={remove.isPending}
          onClick={() => refresh.mutate()}
        />
        <IconButton
          label="Remove"
          icon={<Trash2 />}
          busy={remove.isPending}
          disabled={refresh.isPending}
          onClick={askToRemove}
        />
      </div>
      {status !== 'active' && dcv_records && (
        <div className="mt-3 rounded-lg bg-canvas p-3 text-ink-soft text-sm">
          <p>Add these DNS records at your registrar, then Refresh:</p>
          <pre className="mt-2 whitespace-pre-wrap break-all font-mono text-ink text-xs">
            {JSON.stringify(dcv_records, null, 2)}
          </pre>
          <p className="mt-2">
            The host has to lead here directly, also later: leave your DNS provider’s proxy off for it.
          </p>
        </div>
      )}
      {dialog}
    </Card>
  )
}

export default function AgencyDomainsPage() {
  const { agency } = useAgency()
  const query = useQuery(agencyDomainsQuery(agency.id))
  // Looked up outside `QueryState` because this card stands above the form. It is undefined until
  // the query has data, so the card simply stays away while loading or when there is no subdomain.
  // If there were several, the first in the list's order would be shown.
  const includedDomain = query.data?.find(({ kind }) => kind === 'subdomain')
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Domains"
        description="Where your merchants and their customers reach your platform."
      />
      {includedDomain && (
        <Card
          className="pb-4"
          title={includedDomain.host}
          description="Your included subdomain — always on, no setup needed."
          actions={<DomainStatusBadge status={includedDomain.status} />}
        />
      )}
      <ManagersOnly>
        <AddDomainCard agencyId={agency.id} />
      </ManagersOnly>
      <QueryState query={query} loading={null} errorTitle="Could not load your domains">
        {(domains) => (
          <ManagersOnly>
            {domains
              .filter(({ kind }) => kind === 'custom')
              .map((domain) => (
                <CustomDomainCard key={domain.id} {...domain} />
              ))}
          </ManagersOnly>
        )}
      </QueryState>
    </div>
  )
}
