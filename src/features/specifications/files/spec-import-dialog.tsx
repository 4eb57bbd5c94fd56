/*
 * Runs the import of specifications as a sequence of screens: template, upload, mapping, preview,
 * progress and, if rows were rejected, results. All state lives here, and the step bodies only
 * show it and report changes. Reading the file fills in a proposed mapping, a check of that
 * mapping opens the preview, and the import turns file, fields and mapping into rows for the
 * service. A failed import leads back to the preview with everything still in place.
 */
import { type ReactNode, useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { SpecificationTemplate } from '@/services/specifications/specification-records'
import { importSpecifications, type SpecImportReport } from '@/services/specifications/values-transfer'
import { Button, type ButtonProps } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { FileDrop } from '@/ui/file-drop'
import { ImportSteps } from '@/ui/import-steps'
import { Progress } from '@/ui/progress'
import { type ToastRequest, toastError } from '@/ui/toast'
import { MappingStep, PreviewStep, ResultsStep, TemplateDownloads } from './import-step-bodies'
import {
  importRowsOf,
  mappingIssues,
  proposeMapping,
  readValuesFile,
  type SpecColumnMapping,
  type ValuesFile,
} from './read-files'
import { TemplateSelect } from './template-select'

const STEPS = [
  { value: 'template', label: 'Select Template' },
  { value: 'upload', label: 'Upload File' },
  { value: 'mapping', label: 'Map Fields' },
  { value: 'preview', label: 'Preview' },
  { value: 'importing', label: 'Import' },
] as const

/**
 * The results screen is left out of STEPS because it is reached only when rows were rejected, so
 * the step bar has no entry for it.
 */
type Step = (typeof STEPS)[number]['value'] | 'results'

/**
 * Rejected rows don't make the mutation fail, so both outcomes arrive as a success. With 3
 * created, 2 updated and 1 rejected the text reads "5 imported, 1 rejected."
 */
const reportToast = ({ rows_created, rows_updated, rows_failed }: SpecImportReport): ToastRequest =>
  rows_failed > 0
    ? {
        title: 'Import finished with errors',
        description: `${rows_created + rows_updated} imported, ${rows_failed} rejected.`,
        variant: 'destructive',
      }
    : { title: 'Specifications imported', description: `${rows_created} created, ${rows_updated} updated.` }

export function SpecImportDialog({ onClose }: { onClose: () => void }) {
  const [step, setStep] = useState<Step>('template')
  const [template, setTemplate] = useState<SpecificationTemplate>()
  const [upload, setUpload] = useState<File>()
  // Starts as an empty file and not as undefined because the screens table below reads file.rows
  // and file.columns on every render, whatever the step.
  const [file, setFile] = useState<ValuesFile>({ columns: [], rows: [], rowNumbers: [] })
  const [mapping, setMapping] = useState<SpecColumnMapping>({ match: '', fields: [] })
  const [issues, setIssues] = useState<string[]>([])
  const [rowsDone, setRowsDone] = useState(0)
  // The order of this list gives mapping.fields its meaning, so a mapping fits only the template
  // it was proposed for. Going forward from the upload screen reads the file again and proposes
  // anew, which also replaces choices made by hand.
  const fields = template?.fields ?? []

  const reading = useAppMutation({
    mutationFn: readValuesFile,
    errorToast: 'The file could not be read',
    // Issues are emptied as well, or those found for an earlier file would still show under the
    // new mapping.
    onSuccess: (read) => {
      setFile(read)
      setMapping(proposeMapping(read.columns, fields))
      setIssues([])
      setStep('mapping')
    },
  })
  const importing = useStoreMutation({
    mutationFn: importSpecifications,
    successToast: reportToast,
    errorToast: 'Import Failed',
  })

  // Runs on the Preview button only, so the listed issues stay as they are while the selects are
  // changed, until the next click.
  const check = () => {
    const fileIssues = mappingIssues(file, fields, mapping)
    setIssues(fileIssues)
    // Tests the local list, since the issues state keeps its old value until the next render.
    if (fileIssues.length > 0)
      toastError('Validation Failed', 'Please fix the mapping issues before proceeding')
    else setStep('preview')
  }
  const startImport = () => {
    // An attempt that failed may have left a count behind, and the progress bar would start from
    // there.
    setRowsDone(0)
    setStep('importing')
    importing.mutate(
      {
        rows: importRowsOf(file, fields, mapping),
        defaultTemplateId: template?.id,
        status: 'published',
        onProgress: setRowsDone,
      },
      {
        // A report without rejections closes the dialog at once, and the toast gives the counts.
        // Otherwise the results screen takes the report from importing.data.
        onSuccess: (report) => (report.rows_failed > 0 ? setStep('results') : onClose()),
        onError: () => setStep('preview'),
      },
    )
  }

  // Builds the footer shared by four of the screens. Passing null for back leaves out the Back
  // button, and the props in next are spread last, so they win over the ones set before them.
  const buttons = (back: Step | null, next: ButtonProps) => (
    <>
      <Button onClick={onClose}>Cancel</Button>
      {back && <Button onClick={() => setStep(back)}>Back</Button>}
      <Button variant="primary" data-deliberate={next.children} {...next} />
    </>
  )
  // Typed as a record over Step, so a new step without a screen doesn't compile. The importing
  // screen has no footer, hence no buttons while rows are being sent. TemplateDownloads is keyed
  // by the template id so that it mounts afresh for another template and doesn't carry over the
  // previous one's product count.
  const screens: Record<Step, { body: ReactNode; footer?: ReactNode }> = {
    template: {
      body: (
        <>
          <p>Select a template to import specifications for.</p>
          <TemplateSelect value={template} onChange={setTemplate} />
          <TemplateDownloads key={template?.id} template={template} />
        </>
      ),
      footer: buttons(null, { children: 'Next', disabled: !template, onClick: () => setStep('upload') }),
    },
    upload: {
      body: (
        <>
          <p>Upload a CSV or JSON file with the specifications.</p>
          <FileDrop
            accept=".csv,.json"
            label={upload?.name ?? 'Choose a file or drop it here'}
            onFiles={([chosen]) => setUpload(chosen)}
          />
        </>
      ),
      footer: buttons('template', {
        children: 'Next',
        disabled: !upload,
        busy: reading.isPending,
        onClick: () => upload && reading.mutate(upload),
      }),
    },
    mapping: {
      body: (
        <MappingStep file={file} fields={fields} mapping={mapping} issues={issues} onChange={setMapping} />
      ),
      footer: buttons('upload', { children: 'Preview', onClick: check }),
    },
    preview: {
      body: <PreviewStep file={file} fields={fields} mapping={mapping} />,
      footer: buttons('mapping', { children: 'Import', onClick: startImport }),
    },
    importing: {
      body: (
        <div className="mx-auto flex w-full max-w-md flex-col gap-3 py-10">
          <h3 className="text-center font-medium text-ink">Importing Specifications...</h3>
          <Progress
            label="Please wait while we process your data"
            value={rowsDone}
            max={file.rows.length}
            detail={`${rowsDone} of ${file.rows.length} rows`}
          />
        </div>
      ),
    },
    results: {
      body: importing.data && <ResultsStep columns={file.columns} report={importing.data} />,
      footer: (
        <Button variant="primary" onClick={onClose}>
          Done
        </Button>
      ),
    },
  }

  return (
    <Dialog size="lg" title="Import Specifications" onClose={onClose} footer={screens[step].footer}>
      <ImportSteps steps={STEPS} step={step} />
      <div className="flex flex-col gap-4 text-ink-soft text-sm">{screens[step].body}</div>
    </Dialog>
  )
}
