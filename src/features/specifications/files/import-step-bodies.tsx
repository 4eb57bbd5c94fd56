/*
 * Supplies the bodies that the import dialog puts on its screens: file downloads for a chosen
 * template, the column mapping, a preview of the rows and the list of rejected rows. The mapping,
 * its issues and the parsed file live in the dialog and arrive as props; a changed select goes
 * back through onChange as a whole new mapping. Fields and mapping.fields are matched by position
 * throughout, so both have to keep the template's field order. The files offered here are built by
 * write-files and handed to saveFile.
 */
import { Download } from 'lucide-react'
import { saveFile } from '@/foundation/files/save-file'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type {
  SpecificationField,
  SpecificationTemplate,
} from '@/services/specifications/specification-records'
import { getTemplateSeedRows, type SpecImportReport } from '@/services/specifications/values-transfer'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { Select } from '@/ui/select'
import { Table, TableCell, TableHeading } from '@/ui/table'
import { cellText, type SpecColumnMapping, type ValuesFile } from './read-files'
import { buildSpecTemplateCsv, buildSpecValuesCsv, reasonsFile, rejectedRowsFile } from './write-files'

/**
 * The cut to five comes before repeats are dropped, because the text of an issue is also its list
 * key and two fields may share a label. The closing count goes by the full list: 8 issues give the
 * first five and "... and 3 more issues".
 */
const ISSUES_SHOWN = 5
const ROWS_PREVIEWED = 10

export function TemplateDownloads({ template }: { template: SpecificationTemplate | undefined }) {
  // The mutation resolves to the number of rows, which serves twice: zero brings up the "Nothing
  // to pre-fill" toast, and the button shows the count after its label, as in "Download with My
  // Products (12)".
  const prefill = useStoreMutation({
    mutationFn: async (storeId, chosen: SpecificationTemplate) => {
      const rows = await getTemplateSeedRows(storeId, chosen.id)
      // No file is saved for an empty list, which would hold headings only. The count is still
      // returned, so this ends as a success and not as a failed download.
      if (rows.length > 0) saveFile(buildSpecValuesCsv(chosen, rows))
      return rows.length
    },
    successToast: (count) =>
      count === 0 && {
        title: 'Nothing to pre-fill',
        description: 'No products sit in this template’s category yet.',
      },
    errorToast: { title: 'Download failed', description: 'Could not build the pre-filled file.' },
  })
  return (
    <>
      <div className="flex flex-wrap gap-2">
        <Button
          icon={<Download />}
          disabled={!template}
          onClick={() => template && saveFile(buildSpecTemplateCsv(template))}
        >
          Download Template
        </Button>
        <Button
          icon={<Download />}
          disabled={!template}
          busy={prefill.isPending}
          onClick={() => template && prefill.mutate(template)}
        >
          {prefill.isPending ? 'Preparing…' : 'Download with My Products'}
          {prefill.isSuccess && ` (${prefill.data})`}
        </Button>
      </div>
      <p className="text-ink-faint text-xs">
        A blank template shows the expected columns with example values. The pre-filled version lists your own
        products, with any specifications you have already saved.
      </p>
    </>
  )
}

interface MappedFileProps {
  file: ValuesFile
  fields: SpecificationField[]
  /**
   * Entry n belongs to fields[n]. An empty string means that no column is chosen.
   */
  mapping: SpecColumnMapping
}

/**
 * Keeps no state of its own. A select for a field replaces just the entry at its own position and
 * copies the others, so the length and order of mapping.fields survive each change.
 */
export function MappingStep({
  file,
  fields,
  mapping,
  issues,
  onChange,
}: MappedFileProps & { issues: string[]; onChange: (mapping: SpecColumnMapping) => void }) {
  // The empty value stands for "no column" in SpecColumnMapping, so picking the first option takes
  // a choice back. readValuesFile drops blank and repeated column names, so no real column
  // collides with it.
  const options = [
    { value: '', label: 'Select column' },
    ...file.columns.map((column) => ({ value: column, label: column })),
  ]
  return (
    <>
      <p>Map the columns from your file to the template fields.</p>
      <div className="grid gap-3 sm:grid-cols-2">
        <Field label="Product match (SKU / variant_id / product_id)" required className="sm:col-span-2">
          <Select
            options={options}
            value={mapping.match}
            onValueChange={(match) => onChange({ ...mapping, match })}
          />
        </Field>
        {fields.map((field, at) => (
          <Field key={field.id} label={field.field_label} required={field.is_required}>
            <Select
              options={options}
              value={mapping.fields[at] ?? ''}
              onValueChange={(column) =>
                onChange({
                  ...mapping,
                  fields: mapping.fields.map((old, other) => (other === at ? column : old)),
                })
              }
            />
          </Field>
        ))}
      </div>
      {issues.length > 0 && (
        <Notice tone="danger" title="Validation Issues:">
          <ul>
            {[...new Set(issues.slice(0, ISSUES_SHOWN))].map((issue) => (
              <li key={issue}>{issue}</li>
            ))}
            {issues.length > ISSUES_SHOWN && <li>... and {issues.length - ISSUES_SHOWN} more issues</li>}
          </ul>
        </Notice>
      )}
    </>
  )
}

/**
 * Shows the cells as the file has them, before importRowsOf turns them into numbers, lists or
 * booleans. An unmapped field and a blank cell both appear as "-", though only the blank cell
 * clears a stored value.
 */
export function PreviewStep({ file, fields, mapping }: MappedFileProps) {
  // rowNumbers runs parallel to rows, so the number is looked up while the index still counts from
  // the start of the file. Slicing from anywhere but 0 would put wrong numbers beside the rows.
  const shownRows = file.rows
    .slice(0, ROWS_PREVIEWED)
    .map((row, at) => ({ row, number: file.rowNumbers[at] }))
  return (
    <>
      <p>
        Review your data before importing. It replaces what you have entered for these products since the file
        was saved, and an empty cell clears the value.
      </p>
      <Table>
        <thead>
          <tr>
            <TableHeading numeric>Row</TableHeading>
            {fields.map((field) => (
              <TableHeading key={field.id}>{field.field_label}</TableHeading>
            ))}
          </tr>
        </thead>
        <tbody>
          {shownRows.map(({ row, number }) => (
            <tr key={number}>
              <TableCell numeric>{number}</TableCell>
              {fields.map((field, at) => (
                <TableCell key={field.id} className="max-w-56 truncate">
                  {cellText(row, mapping.fields[at]) || '-'}
                </TableCell>
              ))}
            </tr>
          ))}
        </tbody>
      </Table>
      {file.rows.length > ROWS_PREVIEWED && (
        <p className="text-ink-faint text-xs">
          Showing first {ROWS_PREVIEWED} rows of {file.rows.length} total rows
        </p>
      )}
    </>
  )
}

/**
 * The dialog comes here only when at least one row was rejected, so there is no wording for an
 * empty table. The columns must be those of the imported file, in the same order: the Error CSV
 * sets them as headings above the original cells of each rejected row.
 */
export function ResultsStep({ columns, report }: { columns: string[]; report: SpecImportReport }) {
  return (
    <>
      <p className="font-medium text-ink">
        {report.rows_created} created, {report.rows_updated} updated,{' '}
        <span className="text-danger-ink">{report.rows_failed} rejected</span>
      </p>
      <div className="flex flex-wrap items-center gap-2">
        <h3 className="mr-auto font-medium text-ink">Rejected rows</h3>
        <Button size="sm" icon={<Download />} onClick={() => saveFile(rejectedRowsFile(columns, report))}>
          Error CSV
        </Button>
        <Button size="sm" icon={<Download />} onClick={() => saveFile(reasonsFile(report))}>
          Reasons (.txt)
        </Button>
      </div>
      <Table aria-label="Rejected rows">
        <tbody>
          {report.errors.map(({ row, sku, reason }) => (
            <tr key={row}>
              <TableCell className="whitespace-nowrap">Row {row}</TableCell>
              <TableCell>{sku || '—'}</TableCell>
              <TableCell>{reason}</TableCell>
            </tr>
          ))}
        </tbody>
      </Table>
    </>
  )
}
