/*
 * Shows staff what a gift card email will say before it goes out; nothing is sent from here. The
 * wording, facts and redemption steps come from the shared message helpers, and this component
 * arranges them below a summary of sender, recipient, reply address and subject. The email type
 * selects both the text and the colour, so a caller has to pass the same type that it will send.
 */
import { contactAddress } from '@/foundation/deployment/platform-addresses'
import { useCurrency } from '@/foundation/money/use-currency'
import {
  type GiftCardEmailType,
  giftCardFacts,
  giftCardMessage,
  type MailedCard,
  redemptionSteps,
} from '@/services/marketing/gift-card-message'
import { offerDay } from '@/services/marketing/offer-day'
import { cn } from '@/ui/cn'
import { DetailList } from '@/ui/detail-list'
import { useExcludedNames } from '../form/exclusions'

/**
 * Class names are written out in full because Tailwind finds them by scanning the source; names
 * pieced together at run time would get no styles. The `Record` type demands a colour for each
 * email type.
 */
const COLOURS: Record<GiftCardEmailType, string> = {
  expired: 'bg-gray-600',
  expiring_soon: 'bg-red-700',
  almost_depleted: 'bg-orange-700',
  partially_used: 'bg-purple-700',
  reminder: 'bg-green-700',
  new_gift_card: 'bg-brand-600',
}

interface EmailPreviewProps {
  card: MailedCard
  type: GiftCardEmailType
  to: string
  name: string
  storeName: string
  /**
   * Null, undefined and an empty string are all treated as no address. The notice then warns that
   * replies will not arrive, and the contact line at the bottom leaves the address out.
   */
  storeEmail?: string | null
}

export function EmailPreview({ card, type, to, name, storeName, storeEmail }: EmailPreviewProps) {
  const { formatPrice } = useCurrency()
  // `greeting` is a list of pieces in which every second one is bold: of three, only the middle
  // one is. Each bold piece takes the text before it as its React key, so those texts should
  // differ from one another.
  const { subject, icon, title, greeting, closing } = giftCardMessage(
    type,
    card,
    storeName,
    formatPrice,
    offerDay(),
  )
  // Also fills the Reply-To line when the store has no address of its own.
  const sender = contactAddress('no-reply')
  // The value is taken out so the facts can be put together again in a fixed order. Objects keep
  // the insertion order of such keys, so the grid shows the value, then the code, then the
  // remaining facts.
  const { 'Gift Card Value': value, ...others } = giftCardFacts(card, useExcludedNames(card), formatPrice)
  const facts = { 'Gift Card Value': value, 'Gift Card Code': card.code, ...others }
  // The first redemption step is dropped by `slice(1)` and written by hand instead, to make the
  // store name bold. If the order of `redemptionSteps` changes, this list has to change with it.
  // For an expired card the closing button borrows the new card colour, while the header keeps the
  // grey.
  return (
    <>
      <p className={cn('rounded-lg px-3 py-2 font-medium text-white', COLOURS[type])}>
        Email Type: {icon} {title}
      </p>
      <p className="text-ink-soft">
        {storeEmail ? (
          <>
            If the customer replies to this email, you will receive their response at{' '}
            <strong>{storeEmail}</strong>
          </>
        ) : (
          'Your store has no email address yet, so replies to this email will not reach you.'
        )}
      </p>
      <DetailList
        items={[
          { label: 'From:', value: `${storeName} <${sender}>` },
          { label: 'To:', value: to },
          { label: 'Reply-To:', value: storeEmail || sender },
          { label: 'Subject:', value: subject },
        ]}
      />
      <article className="shrink-0 overflow-hidden rounded-xl border border-line">
        <header className={cn('p-5 text-center text-white', COLOURS[type])}>
          <p className="text-3xl">{icon}</p>
          <h3 className="font-semibold text-lg">{title}</h3>
          <p>{storeName}</p>
        </header>
        <div className="flex flex-col gap-4 p-5">
          <p>
            Dear <strong>{name}</strong>,
          </p>
          <p>{greeting.map((text, n) => (n % 2 ? <strong key={greeting[n - 1]}>{text}</strong> : text))}</p>
          <dl className="grid grid-cols-2 gap-3 rounded-lg bg-ink p-4 text-surface">
            {Object.entries(facts).map(([label, value]) => (
              <div key={label}>
                <dt className="text-xs opacity-75">{label}</dt>
                <dd className="break-words font-semibold">{value}</dd>
              </div>
            ))}
          </dl>
          <div>
            <h4 className="font-medium">How to Use Your Gift Card</h4>
            <ol className="list-decimal pl-5">
              <li>
                Visit <strong>{storeName}</strong>
              </li>
              {redemptionSteps(storeName)
                .slice(1)
                .map((step) => (
                  <li key={step}>{step}</li>
                ))}
            </ol>
          </div>
          <p className="text-center">{closing}</p>
          <p
            className={cn(
              'mx-auto rounded-lg px-5 py-2 font-medium text-white',
              COLOURS[type === 'expired' ? 'new_gift_card' : type],
            )}
          >
            Visit {storeName}
          </p>
          <footer className="text-center text-ink-faint text-xs">
            <p>
              Questions? Contact {storeName}
              {storeEmail && ` at ${storeEmail}`}
            </p>
            <p>This gift card was sent by {storeName}</p>
          </footer>
        </div>
      </article>
    </>
  )
}
