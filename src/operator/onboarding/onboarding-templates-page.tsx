/*
 * Lets an operator manage onboarding templates in one tab and rejection reasons in the other. The
 * page loads the templates through one query and draws a row for each; a row changes the default
 * or deletes through its own mutations, which invalidate that query so that the list reloads.
 * Creating and editing share one dialog, driven by the page's `editing` state: the header button
 * and the rows set it, and closing the dialog clears it.
 */
import { useQuery } from '@tanstack/react-query'
import { FileText, Pencil, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { deleteOnboardingTemplate, setDefaultOnboardingTemplate, templatesQuery } from './onboarding-service'
import { RejectionReasonsPanel } from './rejection-reasons-panel'
import { TemplateEditor } from './template-editor'
import type { ScopedTemplate } from './template-form'

/**
 * The values must match those of the TabPanels below, and 'templates' is also compared by name to
 * decide whether the header shows its button.
 */
const TABS = [
  { value: 'templates', label: 'Templates' },
  { value: 'reasons', label: 'Rejection reasons' },
] as const

/**
 * Both row mutations reload the whole list rather than one row, because a new default also takes
 * the badge away from the row that had it.
 */
const invalidates = [templatesQuery.queryKey]

/**
 * Each row owns its mutations and its confirm dialog, so a pending delete marks the button of this
 * row alone. `dialog` has to stay in the markup, since the question asked by confirm is shown
 * through it.
 */
function TemplateRow({ template, onEdit }: { template: ScopedTemplate; onEdit: () => void }) {
  const { id, name, is_default, is_active, listing_required, listing_mode } = template
  const { confirm, dialog } = useConfirmDialog()
  const makeDefault = useAppMutation({
    mutationFn: setDefaultOnboardingTemplate,
    invalidates,
    successToast: 'Default template updated',
    errorToast: 'Update failed',
  })
  const remove = useAppMutation({
    mutationFn: deleteOnboardingTemplate,
    invalidates,
    errorToast: 'Delete failed',
  })
  // Waits for the answer and deletes on a yes; a refusal leaves the template untouched. The row
  // goes away when the invalidated list has reloaded.
  async function askToDelete() {
    const message = `New applicants can no longer be assigned “${name}”.`
    if (
      await confirm({
        title: 'Delete template?',
        message,
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: null,
      })
    )
      remove.mutate(id)
  }
  // Anything but 'self_serve' reads as operator approval. The text shows up just when
  // listing_required is set: a self-serve template with the gate on gets “Listing gate:
  // self-serve”, with the gate off “No listing gate”.
  const mode = listing_mode === 'self_serve' ? 'self-serve' : 'operator approval'
  return (
    <li className="flex flex-wrap items-center justify-between gap-3 p-4 text-sm">
      <div className="flex min-w-0 grow basis-80 flex-col gap-1">
        <div className="flex flex-wrap items-center gap-2">
          <h2 className="font-semibold text-ink">{name}</h2>
          {is_default && <Badge tone="brand">Default</Badge>}
          <Badge tone={listing_required ? 'warning' : 'neutral'}>
            {listing_required ? `Listing gate: ${mode}` : 'No listing gate'}
          </Badge>
          <StatusBadge tone={is_active ? 'success' : 'neutral'}>
            {is_active ? 'Active' : 'Inactive'}
          </StatusBadge>
        </div>
        {template.description && <p className="text-ink-soft">{template.description}</p>}
        <p className="text-ink-faint text-xs">{formatCount(template.fields.length, 'field')}</p>
      </div>
      <div className="flex items-center gap-1">
        {!is_default && (
          <Button size="sm" busy={makeDefault.isPending} onClick={() => makeDefault.mutate(id)}>
            Make default
          </Button>
        )}
        <IconButton label="Edit template" icon={<Pencil />} onClick={onEdit} />
        <IconButton label="Delete template" icon={<Trash2 />} busy={remove.isPending} onClick={askToDelete} />
      </div>
      {dialog}
    </li>
  )
}

export default function OnboardingTemplatesPage() {
  const query = useQuery(templatesQuery)
  const [tab, setTab] = useTabParam(TABS)
  // Three states in one value: undefined means no dialog, `{}` a new template, and `{ template }`
  // an edit of that one. The empty object is truthy, which is what opens the editor without a
  // template. Closing unmounts the editor, so the next opening starts with a fresh form and, for a
  // new template, a fresh id.
  const [editing, setEditing] = useState<{ template?: ScopedTemplate }>()
  // One button for two places: the page header, on the templates tab, and the empty state, where
  // firstStep gives it other words.
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={() => setEditing({})}>
      New template
    </Button>
  )
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Onboarding Templates"
        description="Author the application requirements merchants fill in when they apply to join."
        actions={tab === 'templates' && add}
      />
      <Tabs label="Onboarding" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="templates">
          <QueryState
            query={query}
            errorTitle="Failed to load templates"
            empty={
              <EmptyState
                icon={<FileText />}
                title="No templates yet"
                description="Create a template to define the fields new merchants must complete."
                action={firstStep(add, 'Create your first template')}
              />
            }
          >
            {(templates) => (
              <Card flush>
                <ul className="divide-y divide-line">
                  {templates.map((template) => (
                    <TemplateRow
                      key={template.id}
                      template={template}
                      onEdit={() => setEditing({ template })}
                    />
                  ))}
                </ul>
              </Card>
            )}
          </QueryState>
        </TabPanel>
        <TabPanel value="reasons">
          <RejectionReasonsPanel />
        </TabPanel>
      </Tabs>
      {editing && <TemplateEditor template={editing.template} onClose={() => setEditing(undefined)} />}
    </div>
  )
}
