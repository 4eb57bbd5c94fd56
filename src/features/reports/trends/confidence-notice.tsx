/*
 * Tells the reader why a forecast has low confidence and what would raise it, based on the trend
 * metrics and the number of days behind them.
 */
import { Notice } from '@/ui/notice'
import { FULL_CONFIDENCE_POINTS, type TrendMetrics } from './trend-metrics'

/** Explains a confidence below 80%. */
export function ConfidenceNotice({
  metrics: { confidence, anomalies },
  days,
}: {
  metrics: TrendMetrics
  days: number
}) {
  // The look gets stronger in steps: 60 to 79 is informational, 40 to 59 a warning, and below 40 a
  // warning in orange. The listed causes are checked independently, so several can show: 5 days at
  // 37% list both limited data and poor trend fit.
  if (confidence >= 80) return null
  return (
    <Notice
      tone={confidence >= 60 ? 'info' : 'warning'}
      className={confidence < 40 ? 'border-[#fed7aa] bg-[#fff7ed]' : undefined}
      title={`Why is confidence at ${confidence}%?`}
    >
      <ul className="my-1 list-disc pl-4">
        {days < 7 && (
          <li>
            <strong>Limited data:</strong> Only {days} days of transactions. More data improves accuracy.
          </li>
        )}
        {anomalies.length > 2 && (
          <li>
            <strong>High volatility:</strong> {anomalies.length} anomalies detected - sales vary significantly
            day-to-day.
          </li>
        )}
        {confidence < 60 && (
          <li>
            <strong>Poor trend fit:</strong> Actual sales don't follow a consistent pattern yet.
          </li>
        )}
      </ul>
      {days < FULL_CONFIDENCE_POINTS
        ? `Confidence will improve as you accumulate more transaction history (currently ${days}/${FULL_CONFIDENCE_POINTS} days for maximum confidence).`
        : 'Try to stabilize sales patterns to improve forecast reliability.'}
    </Notice>
  )
}
