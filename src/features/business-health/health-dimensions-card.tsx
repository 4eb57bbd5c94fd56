/*
 * Draws a store's Business Health dimensions as a card, with a label, weight, score and bar for
 * each. A dimension that has factors becomes an accordion item: the score row is its trigger, and
 * the factors, each with an icon for its kind, are its content. One without factors is a plain row
 * with nothing to open. With no dimensions at all the card holds a single sentence. Nothing is
 * kept in state here, so the output follows from the prop alone.
 */
import { CircleAlert, CircleCheck, CircleMinus, TriangleAlert } from 'lucide-react'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { getDimensionBarClass } from './health-levels'
import type { HealthDetails } from './health-service'

/**
 * Taken from the stored record's type, so a change to the record shows up here as a type error.
 */
type Dimension = NonNullable<HealthDetails['dimensions']>[number]

function factorKindIcon(kind: string) {
  if (kind === 'good') return <CircleCheck className="text-success" />
  if (kind === 'bad') return <TriangleAlert className="text-danger" />
  // A kind other than the three named ones gets the neutral icon, so an unfamiliar value still
  // renders.
  return kind === 'improve' ? (
    <CircleAlert className="text-warning" />
  ) : (
    <CircleMinus className="text-ink-faint" />
  )
}

function DimensionScore({ dimension: { label, weight, applicable, ...rest } }: { dimension: Dimension }) {
  // Only an explicit `false` discards the score; a missing `applicable` leaves it in place. Null
  // then switches the caption, the number and the bar together. Zero isn't null, so it shows as
  // 0/100 with an empty bar, and 72.46 shows as 72.5.
  const score = applicable === false ? null : rest.score
  return (
    <span className="flex flex-col gap-2 py-1 text-sm">
      <span className="flex items-center justify-between gap-3">
        <span className="font-medium">
          {label}
          <span className="block font-normal text-ink-soft text-xs">
            {score === null ? 'Not enough data yet' : `${weight}% of overall`}
          </span>
        </span>
        <span className="font-semibold text-base tabular-nums">
          {score === null ? '—' : Math.round(score * 10) / 10}
          {score !== null && <span className="font-normal text-ink-soft text-xs">/100</span>}
        </span>
      </span>
      <span className="h-1.5 overflow-hidden rounded-full bg-ink/8">
        {score !== null && (
          <span
            className={cn('block h-full rounded-full', getDimensionBarClass(score))}
            style={{ width: `${Math.max(score, 0)}%` }}
          />
        )}
      </span>
    </span>
  )
}

export function HealthDimensionsCard({ dimensions }: Pick<HealthDetails, 'dimensions'>) {
  // Null, undefined and an empty list all end here, so the accordion below has at least one row.
  if (!dimensions?.length)
    return (
      <Card title="Health dimensions">
        <p className="text-ink-soft text-sm">
          Dimension detail appears as your store builds trading history.
        </p>
      </Card>
    )
  // Factor texts serve as React keys, so they have to differ within one dimension.
  return (
    <Card title="Health dimensions" actions={<span className="text-ink-faint text-xs">Weighted</span>}>
      <Accordion className="-mx-2 *:px-2 *:open:rounded-lg *:open:bg-brand-50">
        {dimensions.map((dimension) =>
          dimension.factors?.length ? (
            <AccordionItem key={dimension.key} name="health-dimension">
              <AccordionTrigger>
                <DimensionScore dimension={dimension} />
              </AccordionTrigger>
              <AccordionContent>
                <ul className="flex flex-col gap-2 [&_svg]:mt-0.5 [&_svg]:size-4 [&_svg]:shrink-0">
                  {dimension.factors.map(({ kind, text }) => (
                    <li key={text} className="flex gap-2">
                      {factorKindIcon(kind)}
                      {text}
                    </li>
                  ))}
                </ul>
              </AccordionContent>
            </AccordionItem>
          ) : (
            <div key={dimension.key} className="py-2.5 *:mr-7">
              <DimensionScore dimension={dimension} />
            </div>
          ),
        )}
      </Accordion>
    </Card>
  )
}
