/*
 * Decides which loaded customers the list shows and which have lapsed, from the arguments alone
 * unless now is left out.
 */
import { serverNow } from '@/foundation/runtime/server-clock'
import type { CustomerWithRfm } from '@/services/customers/customer-rfm'
import { matchesPhone } from '@/services/customers/matches-phone'
import { matchesSearch } from '@/ui/matches-search'

export interface CustomerFilters {
  search: string
  view: 'active' | 'deleted'
  status: string
  segment: string
}

/** The deleted view is only searched. */
export function filterCustomers(
  customers: readonly CustomerWithRfm[],
  { search, view, status, segment }: CustomerFilters,
) {
  // One match is enough, and the phone gets a second comparison of its own.
  const isFound = ({ name, email, phone }: CustomerWithRfm) =>
    matchesSearch([name, email, phone], search) || matchesPhone(phone, search)
  const isChosen = (customer: CustomerWithRfm) =>
    (status === 'all' || customer.status === status) &&
    (segment === 'all' || customer.rfm_segment === segment)
  return customers.filter((customer) => isFound(customer) && (view === 'deleted' || isChosen(customer)))
}

/** Still active, though their last purchase is more than a calendar year ago. */
export function hasLapsed(
  { status, last_purchase }: Pick<CustomerWithRfm, 'status' | 'last_purchase'>,
  now = new Date(serverNow()),
) {
  // A copy, because setFullYear changes a date in place and now may belong to the caller.
  const cutOff = new Date(now)
  cutOff.setFullYear(now.getFullYear() - 1)
  // The null check matters: new Date(null) is the start of 1970, which would make a customer
  // without purchases lapsed.
  return status === 'active' && last_purchase !== null && new Date(last_purchase) < cutOff
}
