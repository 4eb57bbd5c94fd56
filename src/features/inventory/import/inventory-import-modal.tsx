/*
 * Shows the whole import in one dialog and picks its content by the current step.
 * useInventoryImport holds the step and the progress; useRowFixes and useSeoReview are handed the
 * same importing object, so all three work on one import. Every render builds a table from step to
 * body and footer and shows the entry for state.step. Control moves on through goTo or through the
 * hooks' own calls, such as detectSkuConflicts and run. The dialog is mounted only while it is
 * open.
 */
import { Upload } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Progress } from '@/ui/progress'
import { isBlocking } from './columns/column-mapping'
import { ConflictsStep } from './steps/conflicts-step'
import { MappingStep } from './steps/mapping-step'
import { PreviewStep } from './steps/preview-step'
import { ResultsStep } from './steps/results-step'
import { RowFixesStep } from './steps/row-fixes-step'
import { SeoReviewStep } from './steps/seo-review-step'
import { StepIndicator } from './steps/step-indicator'
import { UploadStep } from './steps/upload-step'
import { type ImportStep, useInventoryImport } from './use-inventory-import'
import { useRowFixes } from './use-row-fixes'
import { useSeoReview } from './use-seo-review'

export interface InventoryImportModalProps {
  isOpen: boolean
  onClose: () => void
  /** After every run, with the number of rows that it imported; with 0 after texts were written for them. */
  onImportComplete: (count: number) => void
  /**
   * Go to the upload, mapping and row-fix parts. The conflict and preview steps get
   * state.categories instead.
   */
  categories: readonly { id: string; name: string }[]
  storeId: string
}

/**
 * Leaves ImportDialog out of the tree while closed. React then drops the component state of its
 * hooks, and the next opening mounts them anew. The check has to sit outside ImportDialog, since
 * hooks cannot be skipped by an early return there.
 */
export function InventoryImportModal({ isOpen, ...props }: InventoryImportModalProps) {
  return isOpen ? <ImportDialog {...props} /> : null
}

/**
 * Until there is a progress, value and max are undefined and the label speaks of checking the
 * file. With { done: 50, total: 200 } the label changes and the detail reads "50 of 200".
 */
function Importing({ progress }: { progress: { done: number; total: number } | null }) {
  return (
    <div className="mx-auto flex w-full max-w-md flex-col gap-3 py-12 text-center">
      <h3 className="font-medium text-ink">Importing Products...</h3>
      <p className="text-pretty text-ink-soft text-sm">
        Please wait while we import your products. This may take a few moments.
      </p>
      <Progress
        label={progress ? 'Writing rows' : 'Checking the file against your catalogue'}
        value={progress?.done}
        max={progress?.total}
        detail={progress ? `${progress.done} of ${progress.total}` : undefined}
      />
      <p className="text-pretty text-ink-faint text-xs">
        You can close this window: the import goes on. If it is cut off, import the same file again; rows that
        are through are not imported twice.
      </p>
    </div>
  )
}

/** Steps whose list has its own scroll container. */
const WITH_LIST = new Set<ImportStep>(['conflicts', 'seo-review'])

function ImportDialog(props: Omit<InventoryImportModalProps, 'isOpen'>) {
  const { onClose, onImportComplete, categories, storeId } = props
  // Has to come first, as the two hooks below take its result.
  const importing = useInventoryImport({ storeId, onImportComplete })
  const rowFixes = useRowFixes({ storeId, categories, importing })
  const seoReview = useSeoReview({ storeId, importing, onApplied: () => onImportComplete(0) })
  const { state, conflicts, goTo } = importing
  const { step, busy } = state
  const words = { categories: state.categories, customFields: state.customFields, details: state.details }

  // Only changes the step; it cancels nothing. Callers disable it for as long as work is running.
  const back = (to: ImportStep, label: string, disabled = false) => (
    <Button onClick={() => goTo(to)} disabled={disabled}>
      {label}
    </Button>
  )
  // The label doubles as the data-deliberate attribute, so a label that changes, such as
  // "Applying…", changes the attribute too.
  const next = (label: string, onClick: () => void, disabled = false, isBusy = false) => (
    <Button variant="primary" data-deliberate={label} onClick={onClick} disabled={disabled} busy={isBusy}>
      {label}
    </Button>
  )
  // The Record type makes the compiler demand an entry for each step. Bodies are functions, so
  // only the current step's elements are created, while the footers are built on every render. A
  // step without a footer, such as importing, offers no buttons of its own.
  const steps: Record<ImportStep, { body: () => ReactNode; footer?: ReactNode }> = {
    upload: {
      body: () => (
        <UploadStep
          categories={categories}
          busy={busy}
          onFile={(file) => void importing.handleImportFileChosen(file)}
        />
      ),
      footer: <Button onClick={onClose}>Cancel</Button>,
    },
    mapping: {
      body: () => <MappingStep importing={importing} categories={categories} />,
      footer: (
        <>
          {back('upload', 'Back', busy)}
          {next(
            'Preview Import',
            () => void importing.detectSkuConflicts(),
            state.issues.some(isBlocking),
            busy,
          )}
        </>
      ),
    },
    conflicts: {
      body: () => <ConflictsStep importing={importing} words={words} />,
      footer: (
        <>
          {back('mapping', 'Back to Mapping')}
          {next('Continue to Preview', () => {
            // Runs before the step changes, in the same click, so React batches the state updates
            // of both calls.
            importing.selectAll()
            goTo('preview')
          })}
        </>
      ),
    },
    preview: {
      // Back leads to the mapping even if conflicts were shown. The way forward from there goes
      // through detectSkuConflicts again.
      body: () => <PreviewStep importing={importing} words={words} />,
      footer: (
        <>
          {back('mapping', 'Back')}
          {next('Import Products', () => void importing.run())}
        </>
      ),
    },
    importing: { body: () => <Importing progress={state.progress} /> },
    results: {
      // Gets all three hooks, because the row fixes and the SEO review both return to this step.
      body: () => <ResultsStep importing={importing} rowFixes={rowFixes} seoReview={seoReview} />,
      footer: next('Done', onClose),
    },
    'ai-review': {
      body: () => <RowFixesStep rowFixes={rowFixes} />,
      footer: (
        <>
          {back('results', 'Back to results', rowFixes.state.running || busy)}
          {next(
            'Re-import fixed rows',
            () => void rowFixes.reimportFixedRows(),
            rowFixes.state.running || busy,
          )}
        </>
      ),
    },
    'seo-review': {
      // An empty list of suggestions disables applying. While texts are being applied the button
      // is busy instead, and the way back is closed.
      body: () => <SeoReviewStep seoReview={seoReview} />,
      footer: (
        <>
          {back('results', 'Back to results', seoReview.state.loading || seoReview.state.applying)}
          {next(
            seoReview.state.applying ? 'Applying…' : 'Apply enhancements',
            () => void seoReview.applySeoSuggestions(),
            seoReview.state.loading || seoReview.state.suggestions.length === 0,
            seoReview.state.applying,
          )}
        </>
      ),
    },
  }
  // The body is called as a plain function below. Rendered as a component it would be a new type
  // on every render, and React would remount the step and lose its state.
  const { body, footer } = steps[step]

  return (
    <Dialog
      size="xl"
      title="Import Inventory"
      icon={<Upload aria-hidden="true" className="mt-1.5 size-4 text-ink-faint" />}
      onClose={onClose}
      guarded={step !== 'upload'}
      footer={footer}
      bodyClassName={WITH_LIST.has(step) ? 'flex flex-col overflow-hidden' : undefined}
    >
      <StepIndicator step={step} hasConflicts={conflicts.length > 0} />
      {body()}
    </Dialog>
  )
}
