/*
 * Summarises how ready a channel's catalog is: outstanding settings in a warning, then counts of
 * ready and rejected products with a two-part bar. The counts come precomputed in the readiness
 * object; the link to the preview calls back to the parent.
 */
import { formatCount } from '@/foundation/text/plural'
import { Badge } from '@/ui/badge'
import { Notice } from '@/ui/notice'
import { configFieldLabel } from './channel-settings'
import type { ChannelReadiness } from './readiness'

interface ReadinessBlockProps {
  readiness: ChannelReadiness
  connected: boolean
  onSeePreview: () => void
}

/**
 * With 30 ready and 10 rejected of 40, the bar splits 75% and 25%. It is left out when the total
 * is 0, which would otherwise divide by zero. The line about products that won't be pushed appears
 * only once no settings are outstanding, so the warning comes first.
 */
export function ReadinessBlock({ readiness, connected, onSeePreview }: ReadinessBlockProps) {
  const { configIssues, ready, rejected, total } = readiness
  const lead = connected ? 'Some channel settings still need attention:' : 'Before connecting, set:'
  return (
    <div className="flex flex-col gap-3 text-ink-soft text-sm">
      {configIssues.length > 0 && (
        <Notice
          tone="warning"
          title={`${lead} ${configIssues.map(({ field }) => configFieldLabel(field)).join(', ')}`}
        >
          {configIssues.map(({ field, message }) => (
            <span key={field || message} className="block">
              {configFieldLabel(field)}: {message}
            </span>
          ))}
        </Notice>
      )}
      <p className="flex flex-wrap items-center gap-2 tabular-nums">
        <Badge tone="success">{ready} ready</Badge>
        {rejected > 0 && <Badge tone="warning">{rejected} need fixes</Badge>}
        {ready} of {total} products ready{rejected > 0 && ` · ${rejected} need fixes`}
      </p>
      {total > 0 && (
        <div aria-hidden="true" className="flex h-1.5 overflow-hidden rounded-full bg-line">
          <div className="bg-success" style={{ width: `${(100 * ready) / total}%` }} />
          <div className="bg-warning" style={{ width: `${(100 * rejected) / total}%` }} />
        </div>
      )}
      {configIssues.length === 0 && rejected > 0 && (
        <p>
          {formatCount(rejected, 'product')} won't be pushed —{' '}
          <button type="button" className="font-medium text-brand-700 underline" onClick={onSeePreview}>
            see Preview
          </button>
        </p>
      )}
    </div>
  )
}
