/*
 * Shows a store's wholesale buyers with their terms, credit and status, and opens the dialogs that
 * add or change them. One query loads accounts, settings and pending credit changes together;
 * PageFrame receives that query, and the render function below it hands the loaded data to the
 * approvals panel, the list, the checkout panel and the dialogs. Search and status narrow the
 * accounts in the browser, after loading, while the approvals panel and the dialogs keep working
 * from the full list. Two state values decide which dialog is open: the buttons set them and
 * onClose puts them back to null.
 */
import { useQuery } from '@tanstack/react-query'
import { Pencil, Plus, Users } from 'lucide-react'
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import {
  type B2BBuyerAccount,
  buyersQuery,
  customerLabel,
  namesOf,
} from '@/services/wholesale/buyers-service'
import { paymentTermsLabel } from '@/services/wholesale/payment-terms'
import { firstStep } from '@/shared/lists/first-step'
import { AccountStatusBadge } from '@/shared/wholesale/b2b-status-badge'
import { heightFor, PageFrame } from '@/shared/wholesale/page-frame'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { matchesSearch } from '@/ui/matches-search'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useMediaQuery } from '@/ui/use-media-query'
import { ListFilters, useListFilters } from '../list-filters'
import { SummaryFigures } from '../summary-figures'
import { BuyerAccountModal } from './buyer-account-modal'
import { BuyerOrganisationModal } from './buyer-organisation-modal'
import { CreditLimitApprovalsPanel } from './credit-limit-approvals-panel'
import { WholesaleCheckoutPanel } from './wholesale-checkout-panel'

/**
 * The values have to match the words that the filter in the page builds from on_hold. A value
 * added here without a counterpart there would match no row.
 */
const STATUSES = [
  { value: 'all', label: 'All buyers' },
  { value: 'active', label: 'Active' },
  { value: 'on_hold', label: 'On hold' },
]

/**
 * Shared by the trailing slot and the status column, so both draw the same badge. The column is
 * hidden on mobile.
 */
const statusOf = (account: B2BBuyerAccount) => <AccountStatusBadge isOnHold={account.on_hold} />

export default function B2BBuyersPage() {
  // Carries accounts, settings and pending in one result. The approvals panel asks for the same
  // buyersQuery with the same store id, so its refetch renews what this page shows.
  const query = useQuery(buyersQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  const list = useListFilters()
  // Decides how the row actions look: icon buttons from 768px up, buttons with words below that.
  // Both forms set the same state, so a new action has to be added to each branch.
  const isTable = useMediaQuery('(min-width: 768px)')
  // Null means the dialog is closed, an empty object opens it for a new buyer, and an object with
  // an account opens it for that buyer. Closed and new have to stay distinct, which is why the
  // account sits inside a wrapper instead of being the state itself.
  const [editing, setEditing] = useState<{ account?: B2BBuyerAccount } | null>(null)
  // Needs no wrapper, unlike editing, because this dialog opens for an existing account and null
  // can simply mean closed.
  const [organisation, setOrganisation] = useState<B2BBuyerAccount | null>(null)
  const { search, status } = list.filters
  // A row passes the status test when the chosen status is in its own pair of words: a buyer on
  // hold gives ['all', 'on_hold'], so it shows under "All buyers" and "On hold" but not under
  // "Active". The search gets the terms both as stored and as their label, so either form can be
  // matched. Until the query has data the list is empty.
  const matchingBuyers = (query.data?.accounts ?? []).filter(
    (row) =>
      ['all', row.on_hold ? 'on_hold' : 'active'].includes(status) &&
      matchesSearch([customerLabel(row), row.payment_terms, paymentTermsLabel(row.payment_terms)], search),
  )
  // One element used in two places: as the action of the page frame and, while the store has no
  // buyers, inside the empty state through firstStep.
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={() => setEditing({})}>
      New buyer
    </Button>
  )
  // Two kinds of emptiness are kept apart. With no accounts at all the page offers the first step
  // and leaves out the filters; with accounts but no match it keeps the filters, so the search can
  // be changed, and the list shows its own empty text. The count compares the two lengths, for
  // example "Showing 2 of 5 buyers".
  return (
    <PageFrame
      query={query}
      statCards={4}
      isMissing={list.isFiltered && matchingBuyers.length === 0}
      title="Buyers"
      description="Wholesale accounts: terms, credit, and tax exemption."
      errorTitle="Failed to load buyers"
      action={add}
    >
      {({ accounts, settings, pending }) => (
        <>
          <SummaryFigures
            cards={(sums) => [
              { label: 'Buyer Accounts', value: sums.buyers, detail: 'Active accounts' },
              {
                label: 'Total Credit Limit',
                value: formatPrice(sums.credit_limit),
                detail: 'Extended to buyers',
              },
              { label: 'Credit Used', value: formatPrice(sums.credit_used), detail: 'Owed on terms' },
              { label: 'On Hold', value: sums.buyers_on_hold, detail: 'Accounts paused' },
            ]}
          />
          <CreditLimitApprovalsPanel pending={pending} buyerName={namesOf(accounts)} />
          {accounts.length === 0 ? (
            <EmptyState
              icon={<Users />}
              title="No buyer accounts yet"
              description="Add a wholesale buyer to set their net terms, credit limit, and tax exemption."
              action={firstStep(add, 'Add your first buyer')}
            />
          ) : (
            <>
              <ListFilters
                list={list}
                placeholder="Search buyers..."
                statuses={STATUSES}
                count={`Showing ${matchingBuyers.length} of ${accounts.length} buyers`}
              />
              <ResponsiveDataList
                label="Buyers"
                items={matchingBuyers}
                maxHeight={heightFor(matchingBuyers)}
                rowKey={(row) => row.id}
                primary={customerLabel}
                trailing={statusOf}
                columns={[
                  {
                    key: 'buyer',
                    header: 'Buyer',
                    mobile: 'hidden',
                    className: 'font-medium text-ink',
                    cell: customerLabel,
                  },
                  { key: 'terms', header: 'Terms', cell: (row) => paymentTermsLabel(row.payment_terms) },
                  {
                    key: 'limit',
                    header: 'Credit limit',
                    numeric: true,
                    cell: (row) => formatPrice(row.credit_limit),
                  },
                  {
                    key: 'used',
                    header: 'Credit used',
                    numeric: true,
                    cell: (row) => formatPrice(row.credit_used),
                  },
                  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
                  { key: 'tax', header: 'Tax', cell: (row) => (row.tax_exempt ? 'Exempt' : '—') },
                ]}
                actions={(account) =>
                  isTable ? (
                    <>
                      <IconButton
                        size="sm"
                        label="People and branches"
                        icon={<Users />}
                        onClick={() => setOrganisation(account)}
                      />
                      <IconButton
                        size="sm"
                        label="Edit buyer"
                        icon={<Pencil />}
                        onClick={() => setEditing({ account })}
                      />
                    </>
                  ) : (
                    <>
                      <Button size="sm" onClick={() => setOrganisation(account)}>
                        People
                      </Button>
                      <Button size="sm" onClick={() => setEditing({ account })}>
                        Edit
                      </Button>
                    </>
                  )
                }
                empty={<EmptyState title="No buyers match your search." />}
              />
            </>
          )}
          {/* Set once, so it leaves the first screen to the buyers. */}
          <WholesaleCheckoutPanel settings={settings} />
          {editing && <BuyerAccountModal {...editing} accounts={accounts} onClose={() => setEditing(null)} />}
          {organisation && (
            <BuyerOrganisationModal account={organisation} onClose={() => setOrganisation(null)} />
          )}
        </>
      )}
    </PageFrame>
  )
}
