/*
 * Turns four flags of the listing status into a checklist with links to the settings that are
 * still open. It keeps no state of its own, so a step is ticked once the parent passes down a
 * fresh status, and the whole card disappears when nothing is left to do.
 */
import { CircleCheck, CircleDashed } from 'lucide-react'
import { Link } from 'react-router'
import type { ListingReviewStatus } from '@/services/online-store/listing-review'
import { buttonStyles } from '@/ui/button'
import { Card } from '@/ui/card'

/**
 * Shared by the place and the delivery prices, which are set in the same section.
 */
const DELIVERY = '/ecommerce?section=location'

/** Shown until a seller has said all that shoppers need to know to get their goods. */
export function DeliverySetupCard({ status }: { status: ListingReviewStatus }) {
  // Each text tells what holds while its step is open, and is hidden once the step is done. The
  // label is also the React key, so it must be unique, and it names the link: "Delivery prices"
  // gives "Set delivery prices".
  const steps = [
    {
      label: 'Address',
      text: 'Without one, shoppers can’t tell where to collect what they buy.',
      isDone: status.has_address,
      to: '/settings/general',
    },
    {
      label: 'Place',
      text: 'Without one your store offers no delivery.',
      isDone: status.has_place,
      to: DELIVERY,
    },
    {
      label: 'Delivery prices',
      text: 'Until you set them, you deliver free of charge.',
      isDone: status.has_delivery_prices,
      to: DELIVERY,
    },
    {
      label: 'Opening hours',
      text: 'Until you set them, shoppers see your store as always open.',
      isDone: status.has_hours,
      to: '/ecommerce?section=settings',
    },
  ]
  // With three of the four done, the card still lists all four: three ticks, and one open step
  // with its text and link.
  if (steps.every(({ isDone }) => isDone)) return null
  return (
    <Card title="Delivery and hours" description="What shoppers need to know to get what they buy.">
      <ul className="flex flex-col divide-y divide-line-soft text-sm">
        {steps.map(({ label, text, isDone, to }) => (
          <li key={label} className="flex flex-wrap items-center gap-3 py-2.5">
            {isDone ? (
              <CircleCheck aria-label="Done" className="size-5 text-success-ink" />
            ) : (
              <CircleDashed aria-label="To do" className="size-5 text-ink-faint" />
            )}
            <div className="min-w-0 flex-1">
              <p className="font-medium text-ink">{label}</p>
              {!isDone && <p className="text-ink-soft">{text}</p>}
            </div>
            {!isDone && (
              <Link
                to={to}
                aria-label={`Set ${label.toLowerCase()}`}
                className={buttonStyles({ size: 'sm' })}
              >
                Set
              </Link>
            )}
          </li>
        ))}
      </ul>
    </Card>
  )
}
