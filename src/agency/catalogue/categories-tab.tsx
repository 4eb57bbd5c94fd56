/*
 * Lists an agency's category templates with buttons to edit them and to switch them on or off.
 * SearchedTemplates does the searching and paging with the `list` state handed in from above,
 * while editing is left to the parent through onEdit. Switching goes from askToToggle, which may
 * ask first, to the toggle mutation, which names the taxonomy query to be invalidated so that the
 * rows show the new state.
 */
import { Pencil, Power } from 'lucide-react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { Badge } from '@/ui/badge'
import { IconButton } from '@/ui/icon-button'
import type { DataListColumn } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { FailureNotice } from '../failure-notice'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import {
  type AgencyCategoryTemplate,
  agencyTaxonomyQuery,
  categoryLabel,
  upsertAgencyCategoryTemplate,
} from './catalogue-service'
import { SearchedTemplates, type TemplateList } from './searched-templates'

/**
 * Serves as the table's first column and also as the primary line of the list. Only categories
 * that do not come from the platform carry the badge.
 */
const title = ({ image, name, is_platform }: AgencyCategoryTemplate) => (
  <span className="flex items-center gap-2 font-medium text-ink">
    {image && <img src={image} alt="" loading="lazy" className="size-7 rounded-md object-cover" />}
    {name}
    {!is_platform && <Badge tone="brand">Yours</Badge>}
  </span>
)

/**
 * Name and label are hidden on mobile because the primary and secondary lines already show them
 * there. A category in no store gets a dash instead of a zero.
 */
const COLUMNS: DataListColumn<AgencyCategoryTemplate>[] = [
  { key: 'category', header: 'Category', mobile: 'hidden', cell: title },
  { key: 'label', header: 'Shown to merchants as', mobile: 'hidden', cell: (row) => row.display_name ?? '—' },
  { key: 'use', header: 'In use', cell: ({ in_use }) => (in_use ? formatCount(in_use, 'store') : '—') },
]

interface CategoriesTabProps {
  categories: AgencyCategoryTemplate[]
  list: TemplateList
  onEdit: (category: AgencyCategoryTemplate) => void
}

export function CategoriesTab({ categories, list, onEdit }: CategoriesTabProps) {
  const { agency } = useAgency()
  const { confirm, dialog } = useConfirmDialog()
  // Sends only the id and the flipped flag, so the category's texts, image and order stay as they
  // are. The button of the row being saved is found through pendingInput, so other rows do not
  // look busy.
  const toggle = useAppMutation({
    mutationFn: ({ id, is_enabled }: AgencyCategoryTemplate) =>
      upsertAgencyCategoryTemplate(agency.id, { id, is_enabled: !is_enabled }),
    invalidates: [agencyTaxonomyQuery(agency.id).queryKey],
    errorToast: false,
  })
  async function askToToggle(category: AgencyCategoryTemplate) {
    const afterwards = category.in_use
      ? `The ${formatCount(category.in_use, 'store')} that already have it keep it, along with everything filed under it.`
      : 'You can switch it back on at any time.'
    const question = {
      title: `Switch off ${categoryLabel(category)}?`,
      message: `New stores will not be created with this category. ${afterwards}`,
      confirmLabel: 'Switch off',
    }
    // Only switching off needs an answer. For a category that is off, the left side is already
    // true, so confirm is never called and the change goes out at once; for one that is on, a
    // refusal ends here.
    if (!category.is_enabled || (await confirm(question))) toggle.mutate(category)
  }
  return (
    <>
      <FailureNotice error={toggle.error} fallback="Failed to update the category" />
      <SearchedTemplates
        list={list}
        label="categories"
        items={categories}
        textsOf={({ name, display_name }) => [name, display_name]}
        columns={COLUMNS}
        primary={title}
        secondary={({ display_name }) => display_name && `Shown as ${display_name}`}
        actions={(category) => (
          <ManagersOnly>
            <IconButton label="Edit" icon={<Pencil />} onClick={() => onEdit(category)} />
            <IconButton
              label={category.is_enabled ? 'Switch off' : 'Switch on'}
              icon={<Power />}
              busy={toggle.pendingInput?.id === category.id}
              onClick={() => askToToggle(category)}
            />
          </ManagersOnly>
        )}
      />
      {dialog}
    </>
  )
}
