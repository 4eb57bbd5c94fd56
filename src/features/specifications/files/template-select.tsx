/*
 * Offers the current store's specification templates in a searchable select, with loading and
 * failure handled by QueryState around it. The export and import dialogs share it and keep the
 * chosen template themselves.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import type { SpecificationTemplate } from '@/services/specifications/specification-records'
import { specificationTemplatesQuery } from '@/services/specifications/template-service'
import { QueryState } from '@/shared/lists/query-state'
import { Field } from '@/ui/field'
import { FormSkeleton } from '@/ui/form-skeleton'
import { SearchableSelect } from '@/ui/searchable-select'

interface TemplateSelectProps {
  value: SpecificationTemplate | undefined
  onChange: (template: SpecificationTemplate | undefined) => void
}

/**
 * The select works with ids, while callers get the whole template record, fields included. An id
 * that isn't in the loaded list, or a cleared choice, reaches them as undefined, which disables
 * their buttons.
 */
export function TemplateSelect({ value, onChange }: TemplateSelectProps) {
  const query = useQuery(specificationTemplatesQuery(useStoreId()))
  return (
    <QueryState query={query} loading={<FormSkeleton fields={1} />} errorTitle="Failed to load templates">
      {(templates) => (
        <Field label="Template">
          <SearchableSelect
            placeholder="Select a template"
            options={templates.map(({ id, name }) => ({ value: id, label: name }))}
            value={value?.id}
            onChange={(chosen) => onChange(templates.find(({ id }) => id === chosen))}
          />
        </Field>
      )}
    </QueryState>
  )
}
