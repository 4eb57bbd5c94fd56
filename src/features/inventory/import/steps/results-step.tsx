/*
 * Renders the report shown after an import run: three totals, offers for follow-up work, and lists
 * of what went wrong. The lists and created products are read from the import state, and the
 * failures are split into rows that failed and rows that were left out. That split drives the
 * totals, the tables and the downloads, so they agree with one another. Nothing is stored here;
 * buttons call back into the import, the row fixes or the SEO review, and each section appears
 * only when it has entries.
 */
import { Download, RotateCw, Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard } from '@/ui/stat-card'
import {
  downloadErrorCsv,
  downloadErrorReasons,
  type ImportFailure,
  isFixable,
  isLeftOut,
} from '../import-errors'
import type { InventoryImport } from '../use-inventory-import'
import type { RowFixesState } from '../use-row-fixes'
import { SEO_REVIEW_AT_ONCE, type SeoReview } from '../use-seo-review'

/**
 * Shared by all three failure tables and kept outside the components, so the array stays the same
 * between renders. The dash stands in for an empty string as well as a missing value, because the
 * fallback uses || and not ??.
 */
const COLUMNS: DataListColumn<ImportFailure>[] = [
  {
    key: 'row',
    header: 'Row',
    // Hidden on mobile along with the name, since the list's primary text already combines both.
    cell: ({ shownRow }) => shownRow,
    className: 'tabular-nums',
    mobile: 'hidden',
  },
  { key: 'sku', header: 'SKU', cell: ({ sku }) => sku || '-', className: 'font-mono text-xs' },
  { key: 'name', header: 'Name', cell: ({ name }) => name || '-', mobile: 'hidden' },
  {
    key: 'reason',
    header: 'Reason',
    // Lets a long reason wrap over several lines.
    cell: ({ reason }) => <span className="whitespace-normal">{reason}</span>,
    className: 'text-ink',
  },
]

function FailureList({ failures, label }: { failures: ImportFailure[]; label: string }) {
  // The key joins row and reason because one row can be listed with several reasons: two entries
  // for row 7 stay distinct as long as their reasons differ.
  return (
    <ResponsiveDataList
      label={label}
      items={failures}
      columns={COLUMNS}
      rowKey={({ row, reason }) => `${row} ${reason}`}
      primary={({ shownRow, name }) => `Row ${shownRow}: ${name || '-'}`}
      maxHeight="45dvh"
    />
  )
}

interface OfferProps {
  title: string
  /**
   * When left out, undefined is passed on and Notice decides the look.
   */
  tone?: 'info' | 'warning'
  button: ReactNode
  /**
   * Rendered inside a paragraph, so pass text or inline elements; a block element such as a div
   * would be invalid HTML there.
   */
  children: ReactNode
}

/** A notice with an action, which wraps below the text on narrow screens. */
function Offer({ title, tone, button, children }: OfferProps) {
  return (
    <Notice title={title} tone={tone}>
      <div className="flex flex-col items-start gap-2 sm:flex-row sm:gap-4">
        <p className="min-w-0 flex-1">{children}</p>
        {button}
      </div>
    </Notice>
  )
}

export interface ResultsStepProps {
  importing: InventoryImport
  rowFixes: RowFixesState
  seoReview: SeoReview
}

export function ResultsStep({ importing, rowFixes, seoReview }: ResultsStepProps) {
  // Results may be absent, in which case its counts fall back to 0. The failed and left-out
  // sections also need the file, because their CSV downloads take it; without one, the totals
  // still count those rows.
  const { file, results, refusals, created } = importing.state
  // Left-out rows count as skipped, not failed. With 10 entries of which 4 are left out, and 2 in
  // results.skipped, the cards show 6 failed and 6 skipped.
  const failures = importing.state.failures.filter((failure) => !isLeftOut(failure))
  const leftOutRows = importing.state.failures.filter(isLeftOut)
  // A subset of failures, so these rows also appear in the Failed total, the table and the error
  // CSV. Continuing passes their row values, not shownRow, to run as a Set, which restricts the
  // new run to them and collapses duplicates.
  const interruptedRows = failures.filter((failure) => failure.interrupted)
  // Used only for the label and to decide whether the offer appears; requestAiRowFixes receives no
  // rows from here.
  const fixable = failures.filter(isFixable).length
  // Caps the number on the button. If the limit were 20, 50 created products would read "the first
  // 20 products", while 8 would simply be counted, as would exactly 20.
  const next = Math.min(created.length, SEO_REVIEW_AT_ONCE)

  // In both CSV calls the state is spread first, so the file and failures after it win; reversed,
  // each download would contain failed and left-out rows together. Passing file separately also
  // keeps the type narrowed by the check around the section.
  return (
    <div className="flex flex-col gap-4">
      <h3 className="font-medium text-ink">Import Report</h3>
      <div className="grid grid-cols-3 gap-3">
        <StatCard label="Imported" value={results?.success ?? 0} />
        <StatCard label="Skipped" value={(results?.skipped ?? 0) + leftOutRows.length} />
        <StatCard
          label={<span className={failures.length > 0 ? 'text-danger-ink' : ''}>Failed</span>}
          value={<span className={failures.length > 0 ? 'text-danger-ink' : ''}>{failures.length}</span>}
        />
      </div>
      {interruptedRows.length > 0 && (
        <Offer
          tone="warning"
          title="The import was interrupted"
          button={
            <Button
              size="sm"
              icon={<RotateCw />}
              onClick={() => void importing.run({ rows: new Set(interruptedRows.map(({ row }) => row)) })}
            >
              Continue import
            </Button>
          }
        >
          {`${formatCount(interruptedRows.length, 'row')} still to go. What has been imported stays, and nothing is imported twice.`}
        </Offer>
      )}
      {fixable > 0 && (
        <Offer
          title="Fix failed rows with AI (optional)"
          button={
            <Button
              size="sm"
              icon={<Sparkles />}
              disabled={rowFixes.state.running}
              onClick={() => void rowFixes.requestAiRowFixes()}
            >
              {rowFixes.state.running ? 'Analyzing…' : `Fix ${formatCount(fixable, 'failed row')} with AI`}
            </Button>
          }
        >
          The import is already done. You can optionally let AI reconcile the rows that failed to import, then
          re-import the fixed rows. Review every change before it is applied, or just close.
        </Offer>
      )}
      {created.length > 0 && (
        <Offer
          title="Write texts for search engines with AI (optional)"
          button={
            <Button size="sm" icon={<Sparkles />} onClick={() => void seoReview.requestSeoSuggestions()}>
              {`Enhance ${next < created.length ? `the first ${next} products` : formatCount(next, 'product')}`}
            </Button>
          }
        >
          AI suggests SEO titles, descriptions and keywords for the products that you have just imported, and
          fills in missing details. You review every change first.
        </Offer>
      )}
      {refusals.length > 0 && (
        <section className="flex flex-col gap-2">
          <h4 className="font-medium text-ink text-sm">
            {`${formatCount(refusals.length, 'value')} could not be saved`}
          </h4>
          <FailureList failures={refusals} label="Values that could not be saved" />
        </section>
      )}
      {file && failures.length > 0 && (
        <section className="flex flex-col gap-2">
          <h4 className="font-medium text-ink text-sm">{`${formatCount(failures.length, 'row')} could not be imported`}</h4>
          <p className="text-ink-soft text-sm">
            Download the error report below, fix the flagged rows, and re-import.
          </p>
          <div className="flex flex-wrap gap-2">
            <Button
              size="sm"
              icon={<Download />}
              onClick={() => downloadErrorCsv({ ...importing.state, file, failures })}
            >
              Download error CSV
            </Button>
            <Button size="sm" icon={<Download />} onClick={() => downloadErrorReasons(failures)}>
              Download .txt reasons
            </Button>
          </div>
          <FailureList failures={failures} label="Rows that could not be imported" />
        </section>
      )}
      {file && leftOutRows.length > 0 && (
        <section className="flex flex-col gap-2">
          <h4 className="font-medium text-ink text-sm">
            {`${formatCount(leftOutRows.length, 'row')} with a code that none of your products has`}
          </h4>
          <Button
            size="sm"
            className="self-start"
            icon={<Download />}
            onClick={() => downloadErrorCsv({ ...importing.state, file, failures: leftOutRows })}
          >
            Download these rows
          </Button>
          <FailureList failures={leftOutRows} label="Rows of other goods" />
        </section>
      )}
    </div>
  )
}
