/*
 * Shows grouped shoppers as a searchable, paged list and offers a button that opens a recovery
 * email. ShopperList filters the groups it is given, cuts out the current page and adds a customer
 * column before the caller's own. RecoverButton is separate, so a caller can use it in lists whose
 * groups carry an item count.
 */
import { Mail, ShoppingCart, User } from 'lucide-react'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import type { ResponsiveDataListProps } from '@/ui/data-list-types'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { recoveryLink, type Shopper } from './shopper-groups'

/**
 * The picked props pass through with the data list's own types, so columns and actions are checked
 * against the caller's group type.
 */
interface ShopperListProps<Group>
  extends Pick<ResponsiveDataListProps<Group>, 'items' | 'columns' | 'trailing' | 'actions' | 'onRowClick'> {
  label: string
  empty: string
  unnamed?: string
  placeholder?: string
}

/**
 * An email wins over the session. A shopper with a session but no email reads as not signed in,
 * and one with neither gets a dash.
 */
const contactOf = ({ customer_email, session_id }: Shopper) =>
  customer_email ?? (session_id ? 'Not signed in' : '—')

/** A searchable list with a row for each shopper. */
export function ShopperList<Group extends Shopper & { key: string }>({
  items,
  columns,
  empty,
  unnamed = 'Anonymous',
  placeholder = 'Search by customer...',
  ...rest
}: ShopperListProps<Group>) {
  const list = useListState({ filters: { search: '' }, pageSize: 25 })
  const { search } = list.filters
  // Searches the full list before paging, so matches on later pages are found. Including
  // session_id lets a shopper without a name or email be looked up too.
  const matches = items.filter((group) =>
    matchesSearch([group.customer_email, group.customer_name, group.session_id], search),
  )
  // Uses || so that an empty name, and not just a missing one, falls back to the unnamed label.
  const nameOf = (group: Group) => group.customer_name || unnamed
  const customer = (group: Group) => (
    <div className="flex items-center gap-3">
      <User
        aria-hidden="true"
        className={cn('size-4', group.customer_id ? 'text-brand-600' : 'text-ink-faint')}
      />
      <div>
        <p className="font-medium">{nameOf(group)}</p>
        <p className="text-ink-faint text-xs">{contactOf(group)}</p>
      </div>
    </div>
  )
  // The rest props are spread first, so the items, row key and columns set here win. The customer
  // column is hidden on small screens because primary and secondary show the same name and
  // contact. The footer counts the matches, not the full list: 60 matches at 25 a page make 3
  // pages.
  return (
    <div ref={list.topRef} className="flex flex-col gap-3">
      <SearchField
        label="Search shoppers"
        placeholder={placeholder}
        value={search}
        onValueChange={(search) => list.setFilters({ search })}
      />
      <ResponsiveDataList<Group>
        {...rest}
        items={list.pageOf(matches)}
        rowKey={(group) => group.key}
        primary={nameOf}
        secondary={contactOf}
        actionsHeader="Actions"
        columns={[{ key: 'customer', header: 'Customer', mobile: 'hidden', cell: customer }, ...columns]}
        empty={<EmptyState icon={<ShoppingCart />} title={empty} />}
      />
      <PaginationFooter label={rest.label.toLowerCase()} {...list.pagination(matches.length)} />
    </div>
  )
}

/**
 * Clicking opens a draft in the mail program and sends nothing by itself. It is disabled without
 * an email, since the link would have no recipient. Groups from groupCarts and groupCheckouts fit;
 * those from groupWishlists lack item_count.
 */
export function RecoverButton({ group }: { group: Shopper & { item_count: number } }) {
  return (
    <Button
      size="sm"
      icon={<Mail />}
      disabled={!group.customer_email}
      title={group.customer_email ? 'Send recovery email' : 'No customer email on file'}
      onClick={() => window.open(recoveryLink(group), '_blank')}
    >
      Recover
    </Button>
  )
}
