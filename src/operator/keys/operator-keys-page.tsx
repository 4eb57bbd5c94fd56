/*
 * Lists the operator keys with their environment and status, and lets an operator revoke those
 * still active. The card above the list mints new ones. Minting and revoking both name the key
 * list's query key for invalidation, which is how a change reaches the rows. Revoking goes through
 * a confirmation first.
 */
import { useQuery } from '@tanstack/react-query'
import { KeyRound, Trash2 } from 'lucide-react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { Badge, StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { GenerateKeyCard } from './generate-key-card'
import {
  type OperatorKey,
  operatorKeyStart,
  operatorKeysQuery,
  revokeOperatorKey,
} from './operator-keys-service'

/**
 * The dots stand for text the browser doesn't have. Only the start is real, and it is worked out
 * from the environment, so two sandbox keys look the same here and are told apart by name and
 * date.
 */
const masked = (key: OperatorKey) => (
  <span className="font-mono">{operatorKeyStart(key.environment)}••••••••</span>
)
/**
 * Whatever isn't 'sandbox' is shown as live.
 */
const environmentOf = (key: OperatorKey) =>
  key.environment === 'sandbox' ? <Badge tone="warning">Test</Badge> : <Badge tone="brand">Live</Badge>
const statusOf = (key: OperatorKey) =>
  key.is_active ? <StatusBadge tone="success">Active</StatusBadge> : <StatusBadge>Revoked</StatusBadge>

/**
 * The columns hidden on mobile return there through the list's `primary`, `secondary` and
 * `trailing` slots. A column hidden here without a place in one of those would be missing on a
 * phone. The zone is a parameter because the hook that reads it can run only inside a component.
 */
const columnsIn = (zone: string): DataListColumn<OperatorKey>[] => [
  {
    key: 'name',
    header: 'Name',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: (key) => key.name,
  },
  { key: 'key', header: 'Key', mobile: 'hidden', cell: masked },
  { key: 'environment', header: 'Environment', mobile: 'hidden', cell: environmentOf },
  { key: 'created', header: 'Created', cell: (key) => formatStoreDate(key.created_at, zone) },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
]

export default function OperatorKeysPage() {
  const columns = columnsIn(useStoreTimezone())
  const { confirm, dialog } = useConfirmDialog()
  // The mutation's input is the key's id, so comparing `pendingInput` with a row's id marks only
  // that row's button as busy.
  const revoke = useAppMutation({
    mutationFn: revokeOperatorKey,
    invalidates: [operatorKeysQuery.queryKey],
    successToast: 'Key revoked',
    errorToast: 'Revoke failed',
  })

  // Waits for the operator's answer and revokes only on a yes. The question is shown by `dialog`,
  // which the page has to render for `confirm` to be answered.
  async function askToRevoke(id: string) {
    const message = 'Storefronts using this key will stop working immediately.'
    if (
      await confirm({
        title: 'Revoke operator key?',
        message,
        confirmLabel: 'Revoke',
        tone: 'danger',
        undo: null,
      })
    )
      revoke.mutate(id)
  }

  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Operator API Keys"
        description="Deployment-wide storefront credentials for the marketplace"
      />
      <GenerateKeyCard />
      <QueryState
        query={useQuery(operatorKeysQuery)}
        errorTitle="Failed to load keys"
        empty={
          <EmptyState
            icon={<KeyRound />}
            title="No operator keys yet"
            description="The built-in storefront works without one."
          />
        }
      >
        {(keys) => (
          <ResponsiveDataList
            label="Operator keys"
            items={keys}
            columns={columns}
            rowKey={(key) => key.id}
            primary={(key) => key.name}
            secondary={masked}
            trailing={(key) => (
              <span className="flex flex-col items-end gap-1">
                {statusOf(key)}
                {environmentOf(key)}
              </span>
            )}
            actionsHeader="Actions"
            actions={({ id, is_active }) =>
              is_active && (
                <IconButton
                  label="Revoke key"
                  icon={<Trash2 />}
                  busy={revoke.pendingInput === id}
                  onClick={() => askToRevoke(id)}
                />
              )
            }
          />
        )}
      </QueryState>
      {dialog}
    </div>
  )
}
