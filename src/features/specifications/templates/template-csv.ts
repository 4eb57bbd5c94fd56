/*
 * Turns the text of a template CSV into import rows, and the report of that import into a toast.
 * Values stay trimmed text here: a missing column or cell becomes an empty string, and no row is
 * rejected.
 */
import { parseCsvText } from '@/foundation/files/parse-csv'
import type {
  SpecTemplateImportReport,
  SpecTemplateImportRow,
} from '@/services/specifications/template-import'
import type { ToastRequest } from '@/ui/toast'

/**
 * Makes "Field Name", "field-name" and "FIELD_NAME" all "fieldname", for the file's headers and
 * the accepted names alike.
 */
const headerKey = (header: string) => header.toLowerCase().replace(/[\s_-]/g, '')

/** Reads a template-definition file: one line per field, the columns in any order. */
export function parseTemplateCsv(text: string): SpecTemplateImportRow[] {
  const { headers, rows } = parseCsvText(text)
  const keys = headers.map(headerKey)
  return rows.map((cells, at) => {
    // Built from the headers, so a short row is padded with empty strings and cells past the last
    // header are dropped.
    const original = headers.map((_, column) => cells[column]?.trim() ?? '')
    // The first accepted name that the file has wins, even where its cell is empty. With the
    // headers Label and Type, `field_type` gives -1 and `type` gives 1, so cell 1 is taken; with
    // no match, index -1 reads undefined and the result is ''.
    const pickColumn = (...accepted: string[]) =>
      original[accepted.map((name) => keys.indexOf(headerKey(name))).find((column) => column >= 0) ?? -1] ??
      ''
    return {
      rowIndex: at + 1,
      template: pickColumn('template', 'template_name'),
      category: pickColumn('category', 'category_name'),
      description: pickColumn('description'),
      field_name: pickColumn('field_name', 'field'),
      field_label: pickColumn('field_label', 'label'),
      field_type: pickColumn('field_type', 'type'),
      required: pickColumn('required', 'is_required'),
      options: pickColumn('options', 'field_options'),
      original,
    }
  })
}

/** What to say of an import; there is no report when the file had no rows. */
export function templateImportToast(report: SpecTemplateImportReport | null): ToastRequest {
  if (!report) return { title: 'Empty file', description: 'No template rows found.', variant: 'destructive' }
  const summary = `${report.templates_created} created, ${report.templates_skipped} skipped`
  if (report.templates_failed === 0) return { title: 'Templates imported', description: summary }
  // Quotes only the first three reasons; the failed count still covers all.
  const reasons = report.errors.slice(0, 3).map(({ template, reason }) => `${template}: ${reason}`)
  return {
    title: 'Templates imported with errors',
    description: `${summary}, ${report.templates_failed} failed. ${reasons.join('; ')}`,
    variant: 'destructive',
  }
}
