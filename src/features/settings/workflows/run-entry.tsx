/*
 * Renders one workflow run as a list item: outcome badge, workflow name, age, then the summary,
 * error and figures where the run has them. The caller supplies the name, since the run is shown
 * without looking up its workflow.
 */
import { formatShortTimeAgo } from '@/foundation/locale/dates'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { WORKFLOW_RUN_OUTCOMES } from '@/services/assistant/standing-workflows'
import { Badge } from '@/ui/badge'
import type { AutomationWorkflowRun } from './workflows-service'

function RunBasisChips({ basis }: Pick<AutomationWorkflowRun, 'basis'>) {
  // typeof null is 'object', so this drops null values along with arrays and nested objects. A
  // basis of { orders: 12, range: {}, note: null } leaves one chip, for orders.
  const figures = Object.entries(basis ?? {}).filter(([, value]) => typeof value !== 'object')
  // An empty wrapper would still take up a gap in the parent's flex column.
  if (figures.length === 0) return null
  return (
    <div className="flex flex-wrap gap-1.5">
      {figures.map(([key, value]) => (
        <span
          key={key}
          className="rounded-md bg-canvas px-2 py-0.5 text-ink-soft text-xs tabular-nums"
        >{`${humanizeSnakeCase(key)}: ${value}`}</span>
      ))}
    </div>
  )
}

export function RunEntry({ run, name = 'A workflow' }: { run: AutomationWorkflowRun; name?: string }) {
  // A null outcome, or one the table lacks, is shown as evaluated.
  const outcome = WORKFLOW_RUN_OUTCOMES[run.outcome ?? ''] ?? WORKFLOW_RUN_OUTCOMES.evaluated
  return (
    <li className="flex flex-col gap-1.5 p-4 text-sm">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <Badge tone={outcome?.tone}>{outcome?.label}</Badge>
        <h3 className="wrap-anywhere font-medium text-ink max-sm:order-last max-sm:w-full sm:flex-1">
          {name}
        </h3>
        <time dateTime={run.created_at} className="ml-auto shrink-0 text-ink-faint text-xs">
          {formatShortTimeAgo(run.created_at)}
        </time>
      </div>
      {run.summary && <p className="text-ink-soft">{run.summary}</p>}
      {run.error && <p className="text-danger-ink">{run.error}</p>}
      <RunBasisChips basis={run.basis} />
    </li>
  )
}
