/*
 * Shows the corrections proposed for failed rows as a table in which the merchant edits, accepts
 * or rejects each one. The step keeps no state of its own: it reads `rowFixes.state`, and typing
 * or clicking goes back through `decide` or `acceptAll`, whose new state draws the table again.
 * While a request runs, just the progress bar stands below the heading. Afterwards a warning, the
 * table, both of them, or the empty state takes its place.
 */
import { CircleCheck, RotateCw } from 'lucide-react'
import { formatCount } from '@/foundation/text/plural'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Input } from '@/ui/input'
import { Notice } from '@/ui/notice'
import { Progress } from '@/ui/progress'
import { IMPORT_TARGET_FIELDS } from '../columns/target-fields'
import type { CleanupFix } from '../import-cleanup'
import { firstDecision, fixKey, type RowFixesState } from '../use-row-fixes'

/**
 * Falls back to the raw key for a field that is not an import target, so that the cell and the
 * button labels are not left blank.
 */
const labelOf = (field: string) => IMPORT_TARGET_FIELDS.find(({ key }) => key === field)?.label ?? field

/**
 * One proposal as a table row. The text box and both buttons draw on the same decision, and
 * `decide` merges what it gets: typing leaves `accepted` as it was, and clicking a button leaves
 * the typed text.
 */
function Fix({ fix, rowFixes }: { fix: CleanupFix; rowFixes: RowFixesState }) {
  // Decisions are stored by row and field, so two proposals for one cell share a decision and
  // editing either changes both. The fallback is the same starting point from which `decide`
  // builds when nothing is stored.
  const { accepted, value } = rowFixes.state.decisions.get(fixKey(fix)) ?? firstDecision(fix)
  // Follows the proposal and not the decision, so "Please verify" stays visible after the merchant
  // has accepted the value.
  const isFlagged = fix.action === 'flagged'
  // Worked out just for a flagged cell whose box is empty, where the merchant has to come up with
  // the value. It disappears with the first typed character and returns when the box is cleared.
  const context = isFlagged && !value ? rowFixes.rowContext(fix.row, fix.field) : ''
  // For display and labels alone. Decisions and context lookups must go on using `fix.row`.
  const row = rowFixes.shownRow(fix.row)
  // Tells the otherwise identical inputs and buttons of the table apart for screen readers.
  const name = `${labelOf(fix.field)} of row ${row}`
  return (
    <tr className="block border-line-soft border-t py-3 align-top md:table-row [&>td]:md:py-3 [&>td]:md:pr-4">
      <td className="mr-2 inline tabular-nums md:table-cell">
        <span className="md:sr-only">Row </span>
        {row}
      </td>
      <td className="inline font-medium text-ink md:table-cell md:font-normal">{labelOf(fix.field)}</td>
      <td className="block break-words text-ink-faint md:table-cell">
        <s>{fix.original || '(empty)'}</s>
      </td>
      <td className="block md:table-cell md:w-1/2">
        <Input
          size="sm"
          aria-label={`AI Suggestion: ${name}`}
          value={value}
          onValueChange={(typedText) => rowFixes.decide(fix, { value: typedText })}
        />
        <div className="mt-1 flex flex-wrap items-baseline gap-x-2 text-ink-soft text-xs">
          {isFlagged && <Badge tone="warning">Please verify</Badge>}
          {fix.reason}
        </div>
        {context && (
          <p className="mt-1 text-ink-soft text-xs">
            <span className="font-medium">Row context:</span> {context}
          </p>
        )}
      </td>
      <td className="mt-2 block md:mt-0 md:table-cell">
        <div className="flex gap-1">
          <Button
            size="sm"
            aria-pressed={accepted}
            aria-label={`Accept ${name}`}
            className={accepted ? 'border-success-line bg-success-surface text-success-ink' : ''}
            onClick={() => rowFixes.decide(fix, { accepted: true })}
          >
            Accept
          </Button>
          <Button
            size="sm"
            aria-pressed={!accepted}
            aria-label={`Reject ${name}`}
            className={accepted ? '' : 'border-danger-line bg-danger-surface text-danger-ink'}
            onClick={() => rowFixes.decide(fix, { accepted: false })}
          >
            Reject
          </Button>
        </div>
      </td>
    </tr>
  )
}

/**
 * A warning does not hide the table, because proposals from an earlier request survive a failed
 * one. The empty state requires that there is no warning, so a failed request is not presented as
 * having found nothing.
 */
export function RowFixesStep({ rowFixes }: { rowFixes: RowFixesState }) {
  // `progress` is null until the first report arrives; until then the bar has neither value nor
  // maximum and the label names no numbers.
  const { running, progress, warning, fixes } = rowFixes.state
  // Counts distinct rows: two proposals for row 4 and one for row 9 make 3 changes across 2 rows.
  const rows = new Set(fixes.map(({ row }) => row)).size
  return (
    <div className="flex flex-col gap-4">
      <div>
        <h3 className="font-medium text-ink">Fix Failed Rows with AI</h3>
        <p className="text-ink-soft text-sm">
          AI reviewed the rows that failed to import and proposed the changes below. Accept or reject each
          one, then re-import the fixed rows.
        </p>
      </div>
      {running && (
        <Progress
          label={
            progress
              ? `Analyzing ${progress.analyzed} of ${progress.total} rows with AI…`
              : 'Analyzing rows with AI…'
          }
          value={progress?.analyzed}
          max={progress?.total}
        />
      )}
      {!running && warning && (
        <Notice
          tone="warning"
          action={
            <Button size="sm" icon={<RotateCw />} onClick={() => void rowFixes.requestAiRowFixes()}>
              Try again
            </Button>
          }
        >
          {warning}
        </Notice>
      )}
      {!running && !warning && fixes.length === 0 && (
        <EmptyState
          icon={<CircleCheck />}
          title="No changes proposed"
          description="AI didn't find anything to fix on the failed rows. Go back to results and download the error report to fix them manually."
        />
      )}
      {!running && fixes.length > 0 && (
        <>
          <div className="flex flex-wrap items-center justify-between gap-2">
            <p className="text-ink text-sm">
              {`${formatCount(fixes.length, 'proposed change')} across ${formatCount(rows, 'row')}.`}
            </p>
            <Button size="sm" onClick={rowFixes.acceptAll}>
              Accept all
            </Button>
          </div>
          <table className="block w-full text-left text-ink-soft text-sm md:table">
            <thead className="sr-only text-ink-faint text-xs md:not-sr-only md:table-header-group">
              <tr>
                {['Row', 'Field', 'Original', 'AI Suggestion', 'Action'].map((heading) => (
                  <th key={heading} scope="col" className="pr-4 pb-2 font-medium">
                    {heading}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody className="block md:table-row-group">
              {fixes.map((fix, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: one cell can have several, and their order stays.
                <Fix key={`${fixKey(fix)} ${index}`} fix={fix} rowFixes={rowFixes} />
              ))}
            </tbody>
          </table>
        </>
      )}
    </div>
  )
}
