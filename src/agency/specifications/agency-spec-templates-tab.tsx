/*
 * Lists the agency's own specification templates and opens the dialog that adds or edits one. One
 * piece of state, `editedTemplate`, decides whether the dialog is mounted and in which mode. The
 * templates come in as props, so a saved change shows up here when the parent passes a new list.
 */
import { ClipboardList, Pencil, Plus } from 'lucide-react'
import { useState } from 'react'
import { firstStep } from '@/shared/lists/first-step'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import type { AgencyCategoryTemplate, AgencySpecTemplate } from '../catalogue/catalogue-service'
import { statusBadge } from '../catalogue/template-parts'
import { ManagersOnly } from '../managers-only'
import { AgencySpecTemplateDialog } from './agency-spec-template-dialog'

/** Members who can't open the form read here what merchants are asked. */
const nameAndFields = ({ name, fields }: AgencySpecTemplate) => (
  <>
    {name}
    <span className="block whitespace-normal text-ink-soft text-xs">
      {fields.map(({ field_label }) => field_label).join(', ')}
    </span>
  </>
)

/**
 * Category, name and status are hidden on mobile because the list also receives them as `primary`,
 * `secondary` and `trailing`. A change to one of these cells usually needs the matching prop
 * changed too.
 */
const COLUMNS: DataListColumn<AgencySpecTemplate>[] = [
  {
    key: 'category',
    header: 'Category',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: (row) => row.category_name,
  },
  { key: 'name', header: 'Specification', mobile: 'hidden', cell: nameAndFields },
  { key: 'fields', header: 'Fields', numeric: true, cell: ({ fields }) => fields.length },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
]

interface AgencySpecTemplatesTabProps {
  categories: AgencyCategoryTemplate[]
  templates: AgencySpecTemplate[]
}

/**
 * Expects both lists to belong to the same agency, since they are matched by category name.
 */
export function AgencySpecTemplatesTab({ categories, templates }: AgencySpecTemplatesTabProps) {
  // Three states: `undefined` keeps the dialog closed, null opens it for a new template, and a
  // template opens it for editing. The check below must therefore compare with `undefined`; a
  // plain truthiness test would never show the empty form. The template held is the one from the
  // moment of the click, and a refreshed `templates` prop does not replace it.
  const [editedTemplate, setEditedTemplate] = useState<AgencySpecTemplate | null>()
  // Names taken by a template are left out when adding. With categories Hats and Shoes and a
  // template for Hats, the new form offers just Shoes. An edit gets the full list, since otherwise
  // its own category would be missing from the select that displays it.
  const usedCategories = new Set(templates.map(({ category_name }) => category_name))
  // Built once and used twice: beside the introduction, and through `firstStep` in the empty state
  // with its own wording.
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={() => setEditedTemplate(null)}>
      Add specification
    </Button>
  )
  return (
    <ManagersOnly className="flex flex-col gap-4">
      <div className="flex flex-col items-start justify-between gap-3 sm:flex-row">
        <p className="max-w-2xl text-ink-soft text-sm">
          What a merchant is asked to fill in for a product in each category. Categories without one here use
          the standard specification for their kind of product, so this is worth setting only where your
          catalogue needs something different.
        </p>
        {add}
      </div>
      <ResponsiveDataList
        label="Product specifications"
        items={templates}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        primary={({ category_name }) => category_name}
        secondary={nameAndFields}
        trailing={statusBadge}
        actionsHeader="Actions"
        actions={(template) => (
          <IconButton label="Edit" icon={<Pencil />} onClick={() => setEditedTemplate(template)} />
        )}
        empty={
          <EmptyState
            icon={<ClipboardList />}
            title="No specifications of your own"
            description="Every category already provides a standard one. Add your own for a category where the standard fields do not fit what your merchants sell."
            action={firstStep(add, 'Add your first specification')}
          />
        }
      />
      {editedTemplate !== undefined && (
        <AgencySpecTemplateDialog
          template={editedTemplate}
          categories={
            editedTemplate ? categories : categories.filter(({ name }) => !usedCategories.has(name))
          }
          onClose={() => setEditedTemplate(undefined)}
        />
      )}
    </ManagersOnly>
  )
}
