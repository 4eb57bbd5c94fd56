/*
 * Shows the tips stored with a score in up to two groups, what helps and what to improve. The
 * section table supplies the heading, icon and colour, and its keys pick the matching list out of
 * `tips`. When neither list has entries, a sentence takes their place.
 */
import { TrendingDown, TrendingUp } from 'lucide-react'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import type { HealthDetails } from './health-service'

/**
 * The order here is the order on screen. `as const` keeps the keys literal, which lets them index
 * `tips`.
 */
const SECTIONS = [
  { key: 'helping', title: "What's helping", Icon: TrendingUp, mark: '▲', ink: 'text-success-ink' },
  { key: 'improve', title: 'What to improve', Icon: TrendingDown, mark: '▼', ink: 'text-warning-ink' },
] as const

export function HealthInsightsCard({ tips }: Pick<HealthDetails, 'tips'>) {
  // Dropping empty lists first means no heading stands over nothing. Of a longer list only the
  // first five tips are shown, so the order in which they are stored matters.
  const sections = SECTIONS.filter(({ key }) => tips?.[key]?.length)
  return (
    <Card title="Insights">
      <div className="flex flex-col gap-6 text-ink-soft text-sm">
        {sections.length === 0 &&
          'As your store trades, tailored insights on what is lifting your Business Health and where to focus next will appear here.'}
        {sections.map(({ key, title, Icon, mark, ink }) => (
          <div key={key}>
            <h3 className="mb-3 flex items-center gap-2 font-medium text-ink">
              <Icon aria-hidden="true" className={cn('size-4', ink)} />
              {title}
            </h3>
            <ul className="flex flex-col gap-2.5">
              {tips?.[key]?.slice(0, 5).map((text) => (
                <li key={text} className="flex items-baseline gap-2">
                  <span aria-hidden="true" className={cn('w-4 shrink-0 text-center text-xs', ink)}>
                    {mark}
                  </span>
                  {text}
                </li>
              ))}
            </ul>
          </div>
        ))}
      </div>
    </Card>
  )
}
