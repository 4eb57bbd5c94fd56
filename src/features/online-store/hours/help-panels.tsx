/*
 * Holds the folding help texts shown below the settings cards. The panels pass a title and a list
 * of sentences to `HelpPanel`, and the one on thresholds also formats its amounts in the store's
 * currency.
 */
import { useCurrency } from '@/foundation/money/use-currency'

/**
 * The browser's `details` element does the opening and closing, so no state is needed. Each
 * sentence is also its React key, so a panel can't contain the same sentence twice.
 */
function HelpPanel({ title, points }: { title: string; points: string[] }) {
  return (
    <details className="border-line-soft border-t pt-3 text-ink-soft text-sm">
      <summary className="focus-ring tap-height cursor-pointer rounded-sm">{title}</summary>
      <ul className="mt-2 flex list-disc flex-col gap-1.5 pl-5">
        {points.map((point) => (
          <li key={point}>{point}</li>
        ))}
      </ul>
    </details>
  )
}

export const HoursHelp = () => (
  <HelpPanel
    title="About Operating Hours: Understanding Time Slots"
    points={[
      'A day can have one continuous period, or several slots with a break between them (split shifts).',
      'A restaurant might serve lunch from 11:00 to 14:30 and dinner from 18:00 to 22:00. A shop with a midday break might open from 08:00 to 13:00 and from 14:00 to 18:00.',
      'A slot that closes at or before its opening time runs past midnight: 18:00 to 02:00.',
      'Turn "Is Open" off to close a whole day. A typical week is 09:00 to 17:00 from Monday to Friday, a short Saturday and a closed Sunday.',
      "Shoppers see from these hours, in your store's time zone, whether you are open at the moment.",
    ]}
  />
)

export const ExceptionsHelp = () => (
  <HelpPanel
    title="About Closure Exceptions"
    points={[
      'An exception takes precedence over the weekly schedule on its date.',
      'On a closed date no orders are accepted.',
      'Special hours replace the regular times on that date. They need both an opening and a closing time.',
    ]}
  />
)

export const PoliciesHelp = () => (
  <HelpPanel
    title="About Order Policies"
    points={[
      'Orders accepted while you are closed are queued until you open again.',
      'Scheduling lets shoppers choose a later delivery or pickup time.',
      'The maximum advance days limit how far ahead that can be: 7 days means one week.',
    ]}
  />
)

/**
 * A full function rather than a bare expression, because it needs the currency hook for its
 * example.
 */
export function ThresholdsHelp() {
  const { formatPrice: money } = useCurrency()
  // The example's amounts depend on each other. 150 is below the minimum of 200; 250 and 450 lie
  // under the threshold of 500, so the fee of 50 makes them 300 and 500; 550 and 1000 are past it.
  // Changing one number means working out the rest again.
  return (
    <HelpPanel
      title="About Order Thresholds: Understanding How Minimum Orders Work"
      points={[
        'An order below the minimum delivery or pickup amount is refused.',
        'From the minimum up to the small order threshold, it is accepted with the small order fee added. From the threshold on, no fee applies.',
        `With a minimum of ${money(200)}, a threshold of ${money(500)} and a fee of ${money(50)}: ${money(150)} is refused, ${money(250)} becomes ${money(300)}, ${money(450)} becomes ${money(500)}, and ${money(550)} and ${money(1000)} stay as they are.`,
      ]}
    />
  )
}
