/*
 * Lists a store's accounts by category and lets the user search, view, add, edit and delete them.
 * One query brings both the accounts and their types; while rendering, the accounts are joined to
 * their types, filtered by the search text and then grouped. Local state decides whether the
 * details or the form is open, and the row buttons set it. A deletion passes a check for system
 * accounts and a confirmation before the mutation runs, and a toast reports how it ended.
 */
import { useQuery } from '@tanstack/react-query'
import { Eye, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { type AccountType, type ChartAccount, deleteAccount } from '@/services/accounting/accounting-records'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { grouped } from '@/ui/grouped'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { matchesSearch } from '@/ui/matches-search'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { toast } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { BOOKS, chartQuery, LOAD_FAILURES } from '../accounting-queries'
import {
  Balance,
  CategoryBadge,
  CategoryHeading,
  CodeChip,
  DetailsDialog,
  RowAction,
  useIsWide,
} from '../book-parts'
import { bookingFailure, failureToast, successToast } from '../toasts'
import { AccountForm } from './account-form'

/**
 * An account together with what its type says about it: typeName feeds the search and the Type
 * column, group decides the section in which the row is listed.
 */
type ListedAccount = ChartAccount & { typeName: string; group: string }

/**
 * Joins by account_type_id and copies the account into a new object, so the record held by the
 * query cache is not changed.
 */
function withType(account: ChartAccount, types: AccountType[]): ListedAccount {
  const type = types.find(({ id }) => id === account.account_type_id)
  // An account whose type is not in the list still gets a row: typeName becomes empty and group
  // becomes OTHER, so it stays visible instead of dropping out of the sections.
  return { ...account, typeName: type?.name ?? '', group: type?.category ?? 'OTHER' }
}

export function ChartOfAccountsTab() {
  // One result carries both accounts and types, so the join below never meets accounts that have
  // loaded without their types.
  const chart = useQuery(chartQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  // Swaps the last column further down: status on a wide screen, category on a narrower one.
  const isWide = useIsWide()
  // The search is applied to the loaded accounts while rendering. It is not part of the chart
  // query, so typing asks the server for nothing.
  const list = useListState({ filters: { search: '' } })
  const { search } = list.filters
  // Holds the row as it was when clicked, not its id. A reload of the chart while the details are
  // open does not change what they show.
  const [viewedAccount, setViewedAccount] = useState<ListedAccount | null>(null)
  // Has three states: null keeps the form closed, an empty object opens it for a new account, and
  // an object with an account opens it for editing. An empty object is truthy, which is why the
  // render can test editing alone. The Edit button passes the listed row, so that object carries
  // typeName and group as well.
  const [editing, setEditing] = useState<{ account?: ChartAccount } | null>(null)
  // The two belong together: confirm is awaited in remove, and its dialog has to be rendered in
  // the tree for the question to appear.
  const { confirm, dialog } = useConfirmDialog()
  const deletion = useStoreMutation({
    // The argument order changes here: the mutation hook passes the store first, while
    // deleteAccount takes the account first.
    mutationFn: (storeId, id: string) => deleteAccount(id, storeId),
    invalidates: [BOOKS],
    successToast: successToast('Account deleted successfully'),
    // Code 23503 marks an account that is still in use, where trying again would not help, so the
    // user is pointed to making it inactive. Other errors go to the general handler, which
    // bookingFailure returns and which is then called with the error.
    errorToast: (error) =>
      normalizeBackendError(error).code === '23503'
        ? failureToast(
            'The books or a campaign use this account. Edit it and make it inactive instead.',
            'Cannot Delete',
          )
        : bookingFailure('Failed to delete account')(error),
  })

  // Works in three steps: refuse system accounts, ask, then start the mutation. If the user
  // declines, nothing is sent. The mutation is not awaited, so its success or failure reaches the
  // user through the toasts defined above.
  async function remove(account: ChartAccount) {
    // The rows already leave out the delete button for system accounts; this check keeps the rule
    // for other callers too, and it comes first so that nobody confirms a deletion that is then
    // refused.
    if (account.is_system_account)
      return toast(failureToast('System accounts cannot be deleted', 'Cannot Delete'))
    const message = `"${account.account_name}" leaves your chart of accounts.`
    if (
      await confirm({ title: 'Delete account', message, confirmLabel: 'Delete', tone: 'danger', undo: null })
    )
      deletion.mutate(account.id)
  }

  // Shared by the Status column and the trailing part of the compact row, so both show the same
  // wording and colour.
  const status = ({ is_active }: ChartAccount) => (
    <StatusBadge tone={is_active ? 'success' : 'neutral'}>{is_active ? 'Active' : 'Inactive'}</StatusBadge>
  )
  // The fixed widths keep the columns of all groups under each other.
  const columns: DataListColumn<ListedAccount>[] = [
    {
      key: 'code',
      header: 'Code',
      mobile: 'hidden',
      headerClassName: 'w-20',
      // Hidden on phones because the primary part of the compact row shows the code there; the
      // name column is hidden for the same reason.
      cell: (row) => <CodeChip>{row.account_code}</CodeChip>,
    },
    {
      key: 'name',
      header: 'Account Name',
      mobile: 'hidden',
      className: 'whitespace-normal font-medium text-ink',
      cell: (row) => (
        <>
          <div>{row.account_name}</div>
          {row.is_system_account && <Badge>System Account</Badge>}
        </>
      ),
    },
    { key: 'type', header: 'Type', mobile: 'hidden', headerClassName: 'w-44', cell: (row) => row.typeName },
    {
      key: 'opening',
      header: 'Opening Balance',
      numeric: true,
      tablet: 'hidden',
      headerClassName: 'w-32',
      cell: (row) => formatPrice(row.opening_balance),
    },
    {
      key: 'balance',
      header: 'Current Balance',
      numeric: true,
      mobile: 'hidden',
      headerClassName: 'w-40',
      // Also hidden on phones, where the trailing part of the row shows the same balance above the
      // status.
      cell: (row) => <Balance amount={row.balance} />,
    },
    isWide
      ? { key: 'status', header: 'Status', headerClassName: 'w-20', cell: status }
      : { key: 'category', header: 'Category', cell: (row) => <CategoryBadge category={row.group} /> },
  ]

  return (
    <QueryState query={chart} loading={<ListRowsSkeleton rows={8} />} errorTitle={LOAD_FAILURES.chart}>
      {({ accounts, types }) => {
        // The join has to come before the filter, because the type name is one of the searched
        // texts. Grouping follows the filter, so a heading counts matches: if 3 of 12 accounts in
        // a category match, it says 3, and a category without matches gets no section.
        const shownAccounts = accounts
          .map((account) => withType(account, types))
          .filter((row) => matchesSearch([row.account_name, row.account_code, row.typeName], search))
        // The toolbar is rendered even when nothing matches, so the search can still be changed.
        // The form receives the unfiltered accounts, not the shown ones, so a search in the list
        // does not narrow what the form knows about.
        return (
          <>
            <ListToolbar
              end={
                <Button variant="primary" icon={<Plus />} onClick={() => setEditing({})}>
                  Add Account
                </Button>
              }
              list={list}
              label="Search accounts"
              placeholder="Search by code, name, or type..."
            />
            {shownAccounts.length === 0 && <EmptyState title="No accounts found" />}
            {grouped(shownAccounts).map(([category, rows]) => (
              <section key={category} className="flex flex-col gap-2">
                <CategoryHeading category={category} count={rows.length} />
                <ResponsiveDataList
                  label={`${category} accounts`}
                  items={rows}
                  columns={columns}
                  rowKey={(row) => row.id}
                  primary={(row) => (
                    <>
                      <div>
                        <CodeChip>{row.account_code}</CodeChip>{' '}
                        {row.is_system_account && <Badge>System</Badge>}
                      </div>
                      {row.account_name}
                    </>
                  )}
                  secondary={(row) => row.typeName}
                  trailing={(row) => (
                    <div className="flex flex-col items-end">
                      <Balance amount={row.balance} />
                      {status(row)}
                    </div>
                  )}
                  actionsHeader="Actions"
                  actions={(row) => (
                    <div className="flex gap-1 md:min-w-26">
                      <RowAction
                        label="View Details"
                        shortLabel="View"
                        icon={<Eye />}
                        onClick={() => setViewedAccount(row)}
                      />
                      <RowAction
                        label="Edit Account"
                        shortLabel="Edit"
                        icon={<Pencil />}
                        onClick={() => setEditing({ account: row })}
                      />
                      {!row.is_system_account && (
                        <RowAction
                          label="Delete Account"
                          shortLabel="Delete"
                          icon={<Trash2 />}
                          onClick={() => remove(row)}
                        />
                      )}
                    </div>
                  )}
                />
              </section>
            ))}
            {viewedAccount && (
              <AccountDetails account={viewedAccount} onClose={() => setViewedAccount(null)} />
            )}
            {editing && (
              <AccountForm
                account={editing.account}
                accountTypes={types}
                accounts={accounts}
                onClose={() => setEditing(null)}
              />
            )}
            {dialog}
          </>
        )
      }}
    </QueryState>
  )
}

/**
 * Takes a listed account rather than a plain one, because the type name and the category come from
 * the join and are not looked up again here.
 */
function AccountDetails({ account, onClose }: { account: ListedAccount; onClose: () => void }) {
  const { formatPrice } = useCurrency()
  return (
    <DetailsDialog
      title="Account Details"
      description={`Detailed information for account ${account.account_code}`}
      onClose={onClose}
      details={[
        { label: 'Account Code', value: account.account_code },
        { label: 'Account Name', value: account.account_name },
        { label: 'Account Type', value: account.typeName },
        { label: 'Category', value: <CategoryBadge category={account.group} /> },
        { label: 'Opening Balance', value: formatPrice(account.opening_balance) },
        { label: 'Current Balance', value: <Balance amount={account.balance} /> },
        { label: 'Description', value: account.description },
        {
          label: 'Status',
          value: (
            <span className="flex gap-1.5">
              {account.is_active && <Badge tone="success">Active</Badge>}
              {account.is_system_account && <Badge>System Account</Badge>}
            </span>
          ),
        },
      ]}
    />
  )
}
