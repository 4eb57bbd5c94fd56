/*
 * Shows a new store its two steps: add a product, then make a sale or, for a wholesaler, add a
 * buyer. The page decides when to show it and passes in whether products exist. The first step's
 * text also depends on the store's currency and its marketplace status, as these settle whether
 * and when shoppers can buy online.
 */
import { ArrowRight, Check } from 'lucide-react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useListingStatus } from '@/shared/marketplace/use-listing-status'
import { buttonStyles } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'

const FIRST_SALE = {
  title: 'Make your first sale',
  text: 'Put a product into the cart and take cash. Sales, best sellers and stock then appear here.',
  label: 'New Transaction',
  to: '/sales/new',
}

const FIRST_BUYER = {
  title: 'Add your first buyer',
  text: 'Agree on terms, then send a quote or let them order. Their purchase orders then appear here.',
  label: 'Buyer Accounts',
  to: '/b2b/buyers',
}

interface FirstStepsProps {
  hasProducts: boolean
  /** A store that was opened for wholesale, and has no till yet. Shoppers may buy from it online all the same. */
  isWholesaler: boolean
}

/** Takes the charts' place until there is something to draw. */
export function FirstSteps({ hasProducts, isWholesaler }: FirstStepsProps) {
  const { mayOpen } = usePermissions()
  const { currencyCode, isLoading } = useCurrency()
  // Only a pending approval delays online sales in this text; a status that is missing or not yet
  // loaded reads as `at once`.
  const start =
    useListingStatus()?.marketplace_status === 'pending_approval'
      ? 'once the marketplace has reviewed your products'
      : 'at once'
  // While the currency is loading, the text for KES is used, so the warning that shoppers can't
  // order doesn't flash up. A store in USD gets that warning once its currency is known.
  const online =
    isLoading || currencyCode === 'KES'
      ? `Set your tax rate in Settings first, as shoppers may buy online ${start}. They can only collect until you set up delivery under E-commerce.`
      : `Set your tax rate in Settings first. Shoppers can’t order online: the built-in storefront sells in KES only, and this store’s currency is ${currencyCode}.`
  // The second step is never done here: the page takes this card away once there is a sale. `to`
  // is also the React key, so the steps need different addresses.
  const steps = [
    {
      title: 'Add your first product',
      text: `It takes a name, an SKU, a category, what you paid, your price and how many you have. A file can bring the whole catalog. ${online}`,
      label: 'Add product',
      to: '/inventory?new=product',
      isDone: hasProducts,
    },
    { ...(isWholesaler ? FIRST_BUYER : FIRST_SALE), isDone: false },
  ]
  // The first open step gets the primary button. Without products that is the first one, and the
  // second is secondary; with products the first shows a check and no button, and the second
  // becomes primary. A step the user may not open keeps its text but has no button.
  const next = steps.find(({ isDone }) => !isDone)
  return (
    <Card title="Get your store going" description="Two steps, and this page fills by itself.">
      <ol className="divide-y divide-line-soft">
        {steps.map((step, index) => (
          <li key={step.to} className="flex flex-wrap items-center gap-x-4 gap-y-3 py-4 first:pt-0 last:pb-0">
            <span
              aria-hidden="true"
              className={cn(
                'grid size-8 shrink-0 place-items-center rounded-full font-semibold text-sm [&_svg]:size-4',
                step.isDone ? 'bg-success-surface text-success-ink' : 'bg-brand-50 text-brand-700',
              )}
            >
              {step.isDone ? <Check /> : index + 1}
            </span>
            <div className="min-w-0 flex-1 basis-56">
              <h3 className="font-medium text-ink">
                {step.title}
                {step.isDone && <span className="sr-only"> (done)</span>}
              </h3>
              <p className="text-pretty text-ink-soft text-sm">{step.text}</p>
            </div>
            {!step.isDone && mayOpen(step.to) && (
              <Link
                to={step.to}
                className={buttonStyles({ variant: step === next ? 'primary' : 'secondary' })}
              >
                {step.label}
                <ArrowRight aria-hidden="true" />
              </Link>
            )}
          </li>
        ))}
      </ol>
    </Card>
  )
}
