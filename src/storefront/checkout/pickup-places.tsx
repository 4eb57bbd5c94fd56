/*
 * Lists the stores with their pickup address and hours. Where the address is null or undefined,
 * the shopper is told to ask, with the contacts there are: phone and email read ", at phone or
 * email", email alone ": email", and without an email the sentence ends in a full stop.
 */
import type { StoreQuote } from '../orders/checkout-types'

/** Where and when each store hands its goods over. */
export function PickupPlaces({ stores }: { stores: StoreQuote[] }) {
  // A store without pickup details still gets its name and the request to ask.
  return (
    <ul className="mt-1 flex flex-col gap-2">
      {stores.map(({ store_id, store_name, pickup }) => (
        <li key={store_id}>
          <span className="font-medium text-ink">{store_name}</span>
          <br />
          {pickup?.address ?? (
            <>
              This store gives no address. Please ask it before you order
              {pickup?.phone && `, at ${pickup.phone}`}
              {pickup?.email ? (
                <>
                  {pickup.phone ? ' or ' : ': '}
                  <a href={`mailto:${pickup.email}`} className="focus-ring rounded-sm underline">
                    {pickup.email}
                  </a>
                </>
              ) : (
                '.'
              )}
            </>
          )}
          {pickup?.hours && (
            <>
              <br />
              Open {pickup.hours}
            </>
          )}
        </li>
      ))}
    </ul>
  )
}
