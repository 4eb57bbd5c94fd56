/*
 * Sums up a store's practical facts in a grid: whether it is open, its minimum orders, its order
 * policy and its contacts. Status and contacts are worked out from the store passed in, with no
 * request of its own. A block without anything to say is left out, so the grid holds between one
 * and four.
 */
import { Globe, Mail, Phone } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatKes } from '../frame/format-kes'
import { TEXT_LINK } from '../frame/shop-styles'
import type { DirectoryStore } from './store-service'
import { NextOpening } from './store-status'

function Fact({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col items-start gap-1 wrap-anywhere text-ink-soft">
      <h2 className="font-semibold text-ink">{title}</h2>
      {children}
    </section>
  )
}

/**
 * The cases go from best to worst, and the first that holds wins. A store that is shut but takes
 * orders gets the middle label, so the last branch is reached only when it is closed and accepts
 * none.
 */
function Status({ is_open, can_accept_orders, next_open_time, message }: DirectoryStore['status']) {
  if (is_open) return <p className="font-medium text-success-ink">Currently Open</p>
  if (can_accept_orders) return <p className="font-medium text-warning-ink">Closed (Accepting Orders)</p>
  return (
    <>
      <p className="font-medium text-danger-ink">Currently Closed</p>
      {/* Without a next opening the store was closed by hand, and the merchant says why. */}
      {!next_open_time && <p className="whitespace-pre-line">{message}</p>}
    </>
  )
}

export function StoreFacts({ store }: { store: DirectoryStore }) {
  const { phone, email, min_delivery_amount: delivery, min_pickup_amount: pickup } = store
  // Only a full http or https address becomes a link. A bare `example.com` is left out, because
  // the browser would take it as a path on this site, and so is an address with another scheme.
  const website = store.website && /^https?:\/\//i.test(store.website) ? store.website : null
  // A minimum of 0 counts as none, like null. `Boolean` is needed because React prints a bare 0 as
  // text, which `delivery || pickup` could yield. The phone link keeps only digits and plus signs,
  // so "+1 (23) 45" dials `+12345` while the shopper sees it as written.
  return (
    <div className="grid grid-cols-2 gap-4 border-line border-y py-4 sm:gap-6 sm:py-6 lg:grid-cols-4">
      <Fact title="Store Status">
        <Status {...store.status} />
        <NextOpening store={store} />
      </Fact>
      {Boolean(delivery || pickup) && (
        <Fact title="Minimum Orders">
          {delivery ? <p>Delivery: {formatKes(delivery)}</p> : null}
          {pickup ? <p>Pickup: {formatKes(pickup)}</p> : null}
        </Fact>
      )}
      {/* On a closed day, and while closed by hand, a store takes no orders whatever its policy. */}
      {(store.status.can_accept_orders || !store.accept_orders_when_closed) && (
        <Fact title="Order Policy">
          {store.accept_orders_when_closed
            ? 'Accepts orders 24/7'
            : 'Only accepts orders during operating hours'}
        </Fact>
      )}
      {(phone || email || website) && (
        <div className="max-sm:col-span-2">
          <Fact title="Contact & Info">
            <div className="flex flex-wrap gap-x-5 lg:flex-col lg:gap-y-1">
              {phone && (
                <a href={`tel:${phone.replace(/[^+\d]/g, '')}`} className={TEXT_LINK}>
                  <Phone aria-hidden="true" /> {phone}
                </a>
              )}
              {email && (
                <a href={`mailto:${email}`} className={TEXT_LINK}>
                  <Mail aria-hidden="true" /> {email}
                </a>
              )}
              {website && (
                <a href={website} target="_blank" rel="noreferrer" className={TEXT_LINK}>
                  <Globe aria-hidden="true" /> Visit Website
                </a>
              )}
            </div>
          </Fact>
        </div>
      )}
    </div>
  )
}
