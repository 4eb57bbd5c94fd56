/*
 * Lists Connect apps with a search and lets managers enable, disable or give a new secret to each.
 * Both actions ask for confirmation and then run through one shared mutation, in which the
 * `rotating` flag picks the backend call. A new secret is not shown here but passed up through
 * onRotated. The mutation names the agency's client query to be invalidated, since the rows come
 * from there.
 */
import { KeyRound, Power, SearchX } from 'lucide-react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { AppLogo } from '@/shared/connect/app-logo'
import { CopyButton } from '@/shared/connect/copy-button'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge, StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { matchesSearch } from '@/ui/matches-search'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { FailureNotice } from '../failure-notice'
import { ManagersOnly } from '../managers-only'
import { TitledCell } from '../titled-cell'
import { useAgency } from '../use-agency'
import {
  type AgencyConnectClient,
  agencyConnectClientsQuery,
  type IssuedConnectSecret,
  rotateAgencyConnectClientSecret,
  setAgencyConnectClientActive,
} from './connect-apps-service'

/**
 * Used for the status column and again as the trailing element of a row, as the column is hidden
 * on mobile.
 */
const statusBadge = ({ is_active }: AgencyConnectClient) =>
  is_active ? <StatusBadge tone="success">Active</StatusBadge> : <StatusBadge>Inactive</StatusBadge>

const nameCell = ({ logo_url, name, description }: AgencyConnectClient) => (
  <span className="flex items-center gap-3">
    <AppLogo url={logo_url} />
    <TitledCell title={name} detail={description} />
  </span>
)

/**
 * break-all lets a long ID wrap inside its cell, as it may have no spaces to break at.
 */
const idCell = ({ client_id }: AgencyConnectClient) => (
  <span className="flex items-center gap-2">
    <code className="break-all font-mono text-xs">{client_id}</code>
    <CopyButton text={client_id} title="Copy client ID" />
  </span>
)

interface ConnectAppListProps {
  clients: AgencyConnectClient[]
  /**
   * Receives the new secret after a successful rotation; the parent has to show it, as nothing in
   * this list does.
   */
  onRotated: (secret: IssuedConnectSecret) => void
}

export function ConnectAppList({ clients, onRotated }: ConnectAppListProps) {
  const { agency } = useAgency()
  const timeZone = useStoreTimezone()
  const list = useListState({ filters: { search: '' } })
  const { search } = list.filters
  const { confirm, dialog } = useConfirmDialog()
  // One mutation for both actions means one error notice and one pending state, so a row cannot be
  // toggled while its secret is being rotated.
  const change = useAppMutation({
    // onRotated runs only after the await, so a failed rotation never reports a secret. Its return
    // value is void, which keeps the secret out of the mutation's own data. Without `rotating`,
    // the row's is_active is flipped: an active app is sent false.
    mutationFn: async ({ client_id, is_active, rotating }: AgencyConnectClient & { rotating?: boolean }) =>
      rotating
        ? onRotated(await rotateAgencyConnectClientSecret(agency.id, client_id))
        : setAgencyConnectClientActive(agency.id, client_id, !is_active),
    invalidates: [agencyConnectClientsQuery(agency.id).queryKey],
    errorToast: false,
  })

  // Asks in both directions, because either one changes whether merchants can sign in. Only
  // disabling is marked as dangerous.
  async function askToToggle(client: AgencyConnectClient) {
    const { name } = client
    const isConfirmed = await confirm(
      client.is_active
        ? {
            title: `Disable ${name}?`,
            message: `Merchants can no longer sign in with ${name} while it's disabled, and existing sessions stop being honored.`,
            confirmLabel: 'Disable app',
            tone: 'danger',
            undo: 'You can re-enable it any time.',
          }
        : {
            title: `Enable ${name}?`,
            message: `${name} can be used to sign merchants in again.`,
            confirmLabel: 'Enable app',
          },
    )
    if (isConfirmed) change.mutate(client)
  }

  // The old secret cannot be brought back, so `undo` is null where disabling an app offers a way
  // back.
  async function askToRotate(client: AgencyConnectClient) {
    const isConfirmed = await confirm({
      title: `Rotate the secret for ${client.name}?`,
      message:
        'A new client secret is generated and the current one stops working immediately. Any integration using the old secret must be updated.',
      confirmLabel: 'Rotate secret',
      tone: 'danger',
      undo: null,
    })
    // The flag is added to a copy of the row; askToToggle passes the row without it, and that
    // undefined counts as false.
    if (isConfirmed) change.mutate({ ...client, rotating: true })
  }

  // Matches on name or client ID and is not paged, so the count shown is the number of rows. The
  // parent renders this list only when there is at least one app, so an empty result can only come
  // from the search.
  const matches = clients.filter(({ name, client_id }) => matchesSearch([name, client_id], search))
  // The fallback text reads `variables`, which still holds the last input after a failure, to tell
  // which of the two actions went wrong.
  return (
    <>
      <FailureNotice
        error={change.error}
        fallback={change.variables?.rotating ? 'Failed to rotate the secret' : 'Failed to update the app'}
      />
      <SearchField
        label="Search by name or client ID"
        value={search}
        onValueChange={(search) => list.setFilters({ search })}
      />
      <p className="text-ink-soft text-sm">{`Showing ${matches.length} of ${clients.length} apps`}</p>
      <ResponsiveDataList
        label="Connect apps"
        items={matches}
        rowKey={({ client_id }) => client_id}
        columns={[
          { key: 'name', header: 'Name', mobile: 'hidden', cell: nameCell },
          { key: 'id', header: 'Client ID', cell: idCell },
          {
            key: 'scopes',
            header: 'Scopes',
            // Shows just the number of scopes, not their names.
            cell: ({ allowed_scopes }) => <Badge>{formatCount(allowed_scopes.length, 'scope')}</Badge>,
          },
          { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
          {
            key: 'created',
            header: 'Created',
            // Formatted in the store time zone, which can change the day: 23:30 UTC is already
            // tomorrow in a zone two hours ahead.
            cell: ({ created_at }) => formatStoreDate(created_at, timeZone),
          },
        ]}
        primary={({ name }) => name}
        secondary={({ description }) => description}
        trailing={statusBadge}
        actionsHeader="Actions"
        actions={(client) => {
          // Disables both buttons of the row being changed and leaves the others usable. With
          // nothing pending the left side is undefined, which equals no client_id.
          const disabled = change.pendingInput?.client_id === client.client_id
          return (
            <ManagersOnly>
              <IconButton
                label="Rotate client secret"
                icon={<KeyRound />}
                disabled={disabled}
                onClick={() => askToRotate(client)}
              />
              <IconButton
                label={client.is_active ? 'Disable app' : 'Enable app'}
                icon={<Power />}
                disabled={disabled}
                onClick={() => askToToggle(client)}
              />
            </ManagersOnly>
          )
        }}
        empty={<EmptyState icon={<SearchX />} title="No apps match your search." />}
      />
      {dialog}
    </>
  )
}
