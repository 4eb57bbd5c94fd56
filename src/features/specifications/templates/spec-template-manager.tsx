/*
 * Lists a store's specification templates in a dialog, where they can be searched, filtered,
 * created, edited, deleted and imported from CSV. One query supplies the list, and
 * `groupTemplates` narrows and groups it on each render, so filtering works on data already
 * loaded. Deleting and importing are mutations that name the same query key to invalidate, which
 * is how the list catches up. Creating and editing are left to `SpecTemplateEditor`, opened
 * through the `editing` state.
 */
import { useQuery } from '@tanstack/react-query'
import { Pencil, Plus, Trash2, Upload } from 'lucide-react'
import { useState } from 'react'
import { readTextFile } from '@/foundation/files/parse-csv'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import type { SpecificationTemplate } from '@/services/specifications/specification-records'
import { importSpecificationTemplates } from '@/services/specifications/template-import'
import {
  deleteSpecificationTemplate,
  specificationTemplatesQuery,
} from '@/services/specifications/template-service'
import type { Category } from '@/services/taxonomy/category-service'
import { DeletedRecords } from '@/shared/deleted/deleted-records'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '@/ui/accordion'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { LoadingState } from '@/ui/loading-state'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useFileChooser } from '@/ui/use-file-chooser'
import { ALL_CATEGORIES } from '../catalogue'
import { CategoryFilter } from '../category-filter'
import { SpecTemplateEditor } from './spec-template-editor'
import { parseTemplateCsv, templateImportToast } from './template-csv'
import { displayName, groupTemplates } from './template-groups'

/**
 * Resolves to null for a file without data rows, before any import is requested;
 * `templateImportToast` turns that null into its own message.
 */
async function importTemplateCsvFile(storeId: string, file: File) {
  const rows = parseTemplateCsv(await readTextFile(file))
  return rows.length > 0 ? importSpecificationTemplates(storeId, rows) : null
}

/**
 * `categories` serves only the filter's choices; the group headings are worked out from the
 * templates themselves.
 */
export function SpecTemplateManager({
  categories,
  onClose,
}: {
  categories: Category[]
  onClose: () => void
}) {
  const query = useQuery(specificationTemplatesQuery(useStoreId()))
  const list = useListState({ filters: { search: '', category: ALL_CATEGORIES } })
  const { category } = list.filters
  // Three states in one: null is closed, `{}` opens a blank editor, and `{ template }` opens that
  // template. A bare optional template could not tell closed from new.
  const [editing, setEditing] = useState<{ template?: SpecificationTemplate } | null>(null)
  const { confirmDelete, dialog: question } = useConfirmDialog()

  // The mutation's input is the bare template id, so `pendingInput` can be compared with each
  // row's id and only the row being deleted shows as busy.
  const remove = useStoreMutation({
    mutationFn: deleteSpecificationTemplate,
    invalidates: [['specification-templates']],
    successToast: { title: 'Template Deleted', description: 'The template has been deleted successfully' },
    errorToast: { title: 'Error', description: 'Failed to delete template. Please try again.' },
  })
  // The success toast is a function of the result, because an import that completes may still
  // report failed templates or, as null, an empty file.
  const importing = useStoreMutation({
    mutationFn: importTemplateCsvFile,
    invalidates: [['specification-templates']],
    successToast: templateImportToast,
    errorToast: 'Import failed',
  })
  // A chosen file goes straight to the import, with no further step; `chooser` is the element
  // belonging to `choose` and is rendered at the end of the dialog.
  const { choose, chooser } = useFileChooser<void>('.csv', (file) => importing.mutate(file))
  // This is also empty before the data arrives, so the `isEmpty` flag below means "nothing found"
  // only once the query has loaded.
  const groups = groupTemplates(query.data ?? [], list.filters)

  // Draws one template's row. A system template gets a badge in place of its name and has no
  // delete button, but can be opened for editing like the rest. Deletion waits for the answer to
  // the question: `&&` stops at a falsy one and nothing is mutated.
  const entry = (template: SpecificationTemplate) => (
    <li key={template.id} className="flex items-center gap-1 px-3 py-2">
      <div className="min-w-0 flex-1">
        <p className="font-medium text-ink">
          {displayName(template)}{' '}
          {template.is_system_template ? (
            <Badge>Starter</Badge>
          ) : (
            // A category may have several.
            <span className="font-normal text-ink-soft">· {template.name}</span>
          )}
        </p>
        <p className="truncate text-ink-faint text-xs">
          {formatCount(template.fields.length, 'field')}
          {template.description && <span className="max-sm:hidden"> · {template.description}</span>}
        </p>
      </div>
      {!template.is_system_template && (
        <IconButton
          label="Delete template"
          icon={<Trash2 />}
          busy={remove.pendingInput === template.id}
          onClick={async () =>
            (await confirmDelete(`"${template.name}"`, { noun: 'template' })) && remove.mutate(template.id)
          }
        />
      )}
      <IconButton label="Edit template" icon={<Pencil />} onClick={() => setEditing({ template })} />
    </li>
  )

  // The description counts all loaded templates, while the counts beside the group labels follow
  // the filters: with 12 templates and a search that matches 2 in one group, they read 12 and 2.
  // The editor is mounted only while `editing` is set, so each opening starts from fresh form
  // state.
  return (
    <Dialog
      size="lg"
      title="Template Manager"
      description={
        query.data &&
        `One spec template per category — ${formatCount(query.data.length, 'template')} across your catalogue.`
      }
      onClose={onClose}
      bodyClassName="flex flex-col gap-3"
      footer={
        <>
          <Button
            icon={<Upload />}
            title="Import template definitions from a CSV (one row per field)"
            busy={importing.isPending}
            onClick={() => choose()}
          >
            Import CSV
          </Button>
          <Button variant="primary" icon={<Plus />} onClick={() => setEditing({})}>
            New Template
          </Button>
        </>
      }
    >
      <ListToolbar list={list} label="Search templates" placeholder="Search by category or template name…">
        <CategoryFilter
          categories={categories}
          value={category}
          onChange={(category) => list.setFilters({ category })}
        />
      </ListToolbar>
      <QueryState
        query={query}
        loading={<LoadingState>Loading templates…</LoadingState>}
        errorTitle="Failed to load templates"
        isEmpty={groups.length === 0}
        empty={
          <EmptyState
            title="No templates found"
            action={<Button onClick={() => setEditing({})}>Create your first template</Button>}
          />
        }
      >
        {() => (
          <Accordion>
            {groups.map(({ label, templates }) => (
              <AccordionItem key={label} defaultOpen>
                <AccordionTrigger>
                  {label} ({templates.length})
                </AccordionTrigger>
                <AccordionContent>
                  <ul className="divide-y divide-line-soft rounded-lg border border-line">
                    {templates.map(entry)}
                  </ul>
                </AccordionContent>
              </AccordionItem>
            ))}
          </Accordion>
        )}
      </QueryState>
      <DeletedRecords
        table="specification_templates"
        label="templates"
        invalidates={[['specification-templates']]}
      />
      {editing && <SpecTemplateEditor template={editing.template} onClose={() => setEditing(null)} />}
      {chooser}
      {question}
    </Dialog>
  )
}
