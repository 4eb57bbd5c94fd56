/*
 * Lets the user pick a template and a format, then fetches that template's rows and saves them as
 * one file. The template and format are held here until the Export button passes the template to
 * the mutation, whose row count decides between closing and warning.
 */
import { useState } from 'react'
import { saveFile } from '@/foundation/files/save-file'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { SpecificationTemplate } from '@/services/specifications/specification-records'
import { getTemplateExportRows } from '@/services/specifications/values-transfer'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { RadioGroup } from '@/ui/radio-group'
import { TemplateSelect } from './template-select'
import { type ExportFormat, exportFile } from './write-files'

const FORMATS = [
  { value: 'csv', label: 'CSV' },
  { value: 'json', label: 'JSON' },
] as const

export function SpecExportDialog({ onClose }: { onClose: () => void }) {
  // Stays undefined until a template is picked, which keeps Export disabled.
  const [template, setTemplate] = useState<SpecificationTemplate>()
  const [format, setFormat] = useState<ExportFormat>('csv')
  const exporting = useStoreMutation({
    mutationFn: async (storeId, chosen: SpecificationTemplate) => {
      const rows = await getTemplateExportRows(storeId, chosen.id)
      // With no rows there is no file to save, yet the mutation succeeds with 0. That shows the
      // warning toast and leaves the dialog open, so another template can be tried.
      if (rows.length > 0) saveFile(exportFile(chosen, rows, format))
      return rows.length
    },
    // Any other count gives false, so only the empty case asks for a toast; a saved file closes
    // the dialog through the onSuccess passed to mutate.
    successToast: (count) =>
      count === 0 && { title: 'No specifications to export for this template.', variant: 'warning' },
    errorToast: { title: 'Failed to export specifications.' },
  })

  return (
    <Dialog
      size="sm"
      title="Export Specifications"
      description="Select a template and format to export the specifications."
      onClose={onClose}
      bodyClassName="flex flex-col gap-4"
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            variant="primary"
            disabled={!template}
            busy={exporting.isPending}
            onClick={() =>
              template && exporting.mutate(template, { onSuccess: (count) => count > 0 && onClose() })
            }
          >
            {exporting.isPending ? 'Exporting...' : 'Export'}
          </Button>
        </>
      }
    >
      <TemplateSelect value={template} onChange={setTemplate} />
      <Field label="Export Format">
        <RadioGroup options={FORMATS} value={format} onValueChange={setFormat} />
      </Field>
    </Dialog>
  )
}
