/*
 * Shows the full record of one error as a list of terms and values, and scrolls it into view when
 * it mounts.
 */
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { Card } from '@/ui/card'
import type { SystemErrorLog } from './error-log-service'

// It is rendered below a list of up to 200 rows.
const reveal = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })

/**
 * The ref callback lives outside the component, so its identity is stable and React doesn't call
 * it again on every render, which would scroll each time. The page keys this component by error
 * id, so opening another row mounts it anew and scrolls again.
 */
export function ErrorDetails({ error, zone }: { error: SystemErrorLog; zone: string }) {
  return (
    <Card className="mt-4">
      <dl
        ref={reveal}
        className="grid gap-x-4 gap-y-2 text-sm sm:grid-cols-[auto_1fr] [&_dd]:min-w-0 [&_dt]:text-ink-soft"
      >
        <dt>First seen:</dt>
        <dd>{formatStoreDateTime(error.first_seen_at, zone)}</dd>
        <dt>Store:</dt>
        <dd>{error.store_name ?? '—'}</dd>
        <dt>Env:</dt>
        <dd>{error.environment || '—'}</dd>
        <dt>Full message:</dt>
        <dd className="whitespace-pre-wrap break-words">{error.message}</dd>
        {error.sample_detail !== null && (
          <>
            <dt>Sample detail:</dt>
            <dd>
              <pre className="max-h-64 overflow-auto rounded-lg bg-canvas p-3 text-xs">
                {JSON.stringify(error.sample_detail, null, 2)}
              </pre>
            </dd>
          </>
        )}
      </dl>
    </Card>
  )
}
