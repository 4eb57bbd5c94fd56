/*
 * Asks which category to load starter templates for. Only the store's categories that have
 * templates are offered, and if there are none, a notice replaces the field and the footer buttons
 * go away. Picking an option only stores its id, and nothing is reported until Continue passes on
 * the id and name.
 */
import { useState } from 'react'
import type { Category } from '@/services/taxonomy/category-service'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { Field } from '@/ui/field'
import { SearchableSelect } from '@/ui/searchable-select'
import type { StarterSubcategory } from './starter-subcategories/template'

export interface TemplateCategoryPickerProps {
  onClose: () => void
  onSelectCategory: (id: string, name: string) => void
  categories: readonly Category[]
  categoriesWithTemplates: readonly string[]
  templatesOf: (categoryName: string) => readonly StarterSubcategory[]
}

/**
 * Names at most three, with an ellipsis if more follow: four names A to D give "Includes A, B,
 * C…", while three give no ellipsis.
 */
function includes(names: readonly string[]): string {
  return `Includes ${names.slice(0, 3).join(', ')}${names.length > 3 ? '…' : ''}`
}

export function TemplateCategoryPicker({
  onClose,
  onSelectCategory,
  categories,
  categoriesWithTemplates,
  templatesOf,
}: TemplateCategoryPickerProps) {
  const [chosenId, setChosenId] = useState('')
  // Names are compared exactly, including case, so "shoes" is not offered for templates filed
  // under "Shoes".
  const offeredCategories = categories.filter(({ name }) => categoriesWithTemplates.includes(name))
  // Looked up on each render instead of being stored, so a category that is no longer offered also
  // disables Continue.
  const chosenCategory = offeredCategories.find(({ id }) => id === chosenId)
  return (
    <Dialog
      title="Select Category"
      description="Choose a category to load subcategory templates"
      onClose={onClose}
      footer={
        offeredCategories.length > 0 && (
          <>
            <Button onClick={onClose}>Cancel</Button>
            <Button
              variant="primary"
              disabled={!chosenCategory}
              onClick={() => chosenCategory && onSelectCategory(chosenCategory.id, chosenCategory.name)}
            >
              Continue
            </Button>
          </>
        )
      }
    >
      {offeredCategories.length === 0 ? (
        <EmptyState
          title="No templates available"
          description="There are no starter templates for your current categories."
        />
      ) : (
        <Field label="Select a category with available templates">
          <SearchableSelect
            options={offeredCategories.map(({ id, name, description }) => {
              // The names of the templates and of their direct children become keywords, so a
              // search for a child can find its category. The list of names stands in only when
              // the category's description is null or undefined.
              const templates = templatesOf(name)
              return {
                value: id,
                label: name,
                description: description ?? includes(templates.map((one) => one.name)),
                keywords: templates.flatMap((one) => [one, ...(one.children ?? [])]).map((one) => one.name),
              }
            })}
            value={chosenId}
            onChange={setChosenId}
            placeholder="Choose a category…"
            searchPlaceholder="Search categories…"
            emptyText="No categories match your search."
          />
        </Field>
      )}
    </Dialog>
  )
}
