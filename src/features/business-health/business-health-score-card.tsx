import { Minus, TrendingDown, TrendingUp } from 'lucide-react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { SCORE_BAND_ORDER, SCORE_MAX, SCORE_MIN, SCORE_SPAN } from '@/services/business-health/score-bands'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { resolveBaselineStatus, resolveScoreBand, SCORE_BANDS } from './health-levels'
import type { CreditScoreCalculation } from './health-service'

const CIRCUMFERENCE = 283

function ScoreChange({ points }: { points: number }) {
  const [Icon, ink, text] =
    points > 0
      ? [TrendingUp, 'text-success-ink', `+${points} pts`]
      : points < 0
        ? [TrendingDown, 'text-danger-ink', `${points} pts`]
        : [Minus, 'text-ink-soft', 'No change']
  return (
    <p className="flex items-center gap-1.5 text-ink-faint text-sm">
      <Icon aria-hidden="true" className={cn('size-4', ink)} />
      <span className={cn('font-medium', ink)}>{text}</span> since last update
    </p>
  )
}

interface BusinessHealthScoreCardProps {
  score: CreditScoreCalculation
  previousScore?: number
}

export function BusinessHealthScoreCard({
  score,
  previousScore = score.score_value,
}: BusinessHealthScoreCardProps) {
  const timeZone = useStoreTimezone()
  const band = resolveScoreBand(score.risk_level, score.score_value)
  const confidence = resolveBaselineStatus(score)
  const position = Math.min(Math.max((score.score_value - SCORE_MIN) / SCORE_SPAN, 0), 1)
  return (
    <Card title="Business Health" description={`Updated ${formatStoreDate(score.calculated_at, timeZone)}`}>
      <div className="flex flex-col gap-5 text-sm">
        <div className="flex flex-col items-center gap-2">
          <div className="relative grid size-44 place-content-center text-center">
            <svg
              viewBox="0 0 100 100"
              aria-hidden="true"
              fill="none"
              strokeWidth={6}
              className="-rotate-90 absolute inset-0"
            >
              <circle cx={50} cy={50} r={45} stroke="#e5e7eb" />
              <circle
                cx={50}
                cy={50}
                r={45}
                stroke={band.colour}
                strokeLinecap="round"
                strokeDasharray={`${position * CIRCUMFERENCE} ${CIRCUMFERENCE}`}
                className="transition-[stroke-dasharray] duration-1000 motion-reduce:transition-none starting:[stroke-dasharray:0_283]"
              />
            </svg>
            <p className="font-semibold text-4xl tabular-nums tracking-tight">{score.score_value}</p>
            <p className="text-ink-faint text-xs">out of {SCORE_MAX}</p>
          </div>
          <Badge tone={band.tone}>{band.label}</Badge>
          <ScoreChange points={score.score_value - previousScore} />
        </div>
        <div>
          <h3 className="mb-2 font-medium">Score range</h3>
          <div className="relative h-2 rounded-full bg-linear-to-r from-danger via-warning to-success">
            <span
              className="-translate-1/2 absolute top-1/2 h-4 w-1 rounded-full bg-ink"
              style={{ left: `${position * 100}%` }}
            />
          </div>
          <p className="mt-1.5 flex justify-between text-ink-faint text-xs">
            <span>{SCORE_MIN}</span>
            <span>{SCORE_MAX}</span>
          </p>
        </div>
        <div>
          <h3 className="mb-2 font-medium">Health bands</h3>
          <ul className="grid grid-cols-2 gap-x-5 gap-y-1.5 text-xs">
            {SCORE_BAND_ORDER.map((key) => SCORE_BANDS[key]).map(({ label, range, colour }) => (
              <li key={label} className="flex items-center gap-2">
                <span className="size-2 rounded-full" style={{ background: colour }} />
                <span className={cn('flex-1', label === band.label ? 'font-semibold' : 'text-ink-soft')}>
                  {label}
                </span>
                <span className="text-ink-faint tabular-nums">{range}</span>
              </li>
            ))}
          </ul>
        </div>
        <div className="border-line-soft border-t pt-4">
          <div className="mb-1 flex items-center justify-between">
            <h3 className="font-medium">Profile confidence</h3>
            <Badge tone={confidence.tone}>{confidence.label}</Badge>
          </div>
          <p className="text-ink-soft">{confidence.note}</p>
        </div>
      </div>
    </Card>
  )
}
