/*
 * Shows the configuration notes as an accordion with at most one open topic. Which one is open is
 * the parent's state: a click reports the new id, or null for the open topic, and the parent
 * passes it back. Bodies are plain text, split into lines that become paragraphs or bullets.
 */
import { ChevronDown } from 'lucide-react'
import { cn } from '@/ui/cn'
import { Notice } from '@/ui/notice'
import { PRICING_CONFIGURATION_NOTES } from './configuration-notes'

/**
 * Turns one trimmed line into a paragraph or a bullet. "• Region: one" loses its sign and becomes
 * the list item "Region: one".
 */
function NoteLine({ text }: { text: string }) {
  if (!text.startsWith('•')) return <p>{text}</p>
  return <p className="ml-5 list-item list-disc">{text.slice(1).trim()}</p>
}

/**
 * The body of a closed topic isn't rendered at all. Blank lines are skipped, and each line serves
 * as its own React key, so no two lines of one note may be equal.
 */
export function PricingHowItWorks({
  expanded,
  setExpanded,
}: {
  expanded: string | null
  setExpanded: (id: string | null) => void
}) {
  return (
    <div className="flex flex-col gap-2 text-sm">
      <Notice className="mb-2">
        How Dynamic Pricing works — terminology and step-by-step guidance for each feature on this page. Tap a
        topic to expand it.
      </Notice>
      {PRICING_CONFIGURATION_NOTES.map(({ id, title, body }) => (
        <section key={id} className="rounded-xl border border-line bg-surface">
          <button
            type="button"
            aria-expanded={id === expanded}
            className="flex w-full cursor-pointer items-center justify-between gap-3 rounded-xl px-4 py-3 text-left font-medium"
            onClick={() => setExpanded(id === expanded ? null : id)}
          >
            {title}
            <ChevronDown
              aria-hidden="true"
              className={cn('size-4 shrink-0 transition-transform', id === expanded && 'rotate-180')}
            />
          </button>
          {id === expanded && (
            <div className="flex max-w-3xl flex-col gap-2 px-4 pb-4 text-ink-soft">
              {body.split('\n').map((line) => line.trim() && <NoteLine key={line} text={line.trim()} />)}
            </div>
          )}
        </section>
      ))}
    </div>
  )
}
