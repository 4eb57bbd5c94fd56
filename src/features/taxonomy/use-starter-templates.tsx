/*
 * Runs the template flow: load the templates, settle on a category, then add the chosen
 * subcategories to it. The chosen category lives with the caller and comes back in as
 * `categoryId`, while the hook itself keeps only the step that is open. `start` loads the
 * templates, and the outcome decides whether a dialog opens or a toast says that there is nothing
 * to offer. Adding closes the dialog only when no row failed.
 */
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { toast } from '@/ui/toast'
import type { StarterSubcategory } from './starter-subcategories/template'
import { subcategoryNoun } from './subcategory-rows'
import { SubcategoryTemplatesModal } from './subcategory-templates-modal'
import { createStarterSubcategories, loadStarterTemplates, type Taxonomy } from './taxonomy-service'
import { TemplateCategoryPicker } from './template-category-picker'

/**
 * Shared by a failed load, a failed add and an add in which some rows failed.
 */
const ERROR_TOAST = { title: 'Error', description: 'Failed to load templates. Please try again.' }

/** The steps behind the "Templates" button: choose a category, then the subcategories to add to it. */
export function useStarterTemplates(
  { categories, subcategories }: Taxonomy,
  categoryId: string,
  onCategoryChange: (categoryId: string) => void,
) {
  const [step, setStep] = useState<'category' | 'rows' | null>(null)
  const close = () => setStep(null)
  // Templates are looked up by category name, not by id, so the name has to be derived from the
  // caller's current choice.
  const categoryName = categories.find(({ id }) => id === categoryId)?.name ?? ''

  const open = useStoreMutation({
    mutationFn: loadStarterTemplates,
    onSuccess: ({ hasStarterSubcategories }) => {
      // Without a category there is no name to check for templates, so this case must come before
      // the lookup.
      if (!categoryId) setStep('category')
      else if (hasStarterSubcategories(categoryName)) setStep('rows')
      else
        toast({
          title: 'No Templates Available',
          description: 'No pre-defined templates are available for this category.',
        })
    },
    errorToast: ERROR_TOAST,
  })

  const add = useStoreMutation({
    mutationFn: (storeId, chosen: StarterSubcategory[]) =>
      createStarterSubcategories(storeId, categoryId, chosen),
    invalidates: [['subcategories']],
    // With errors the dialog stays open, so the rest can be tried again from the same place.
    onSuccess: ({ errors }) => errors.length === 0 && close(),
    // A partial failure resolves too, so that the list shows the rows that were created.
    successToast: ({ created, skipped, errors }) => {
      // Errors are looked at first: 3 created with 1 error shows the failure, not a success with a
      // count.
      if (errors.length > 0) return { ...ERROR_TOAST, variant: 'destructive' }
      // With nothing created, the toast appears only if rows were skipped. With 0 created and 0
      // skipped the result is `false` in place of a toast.
      if (created === 0)
        return (
          skipped > 0 && {
            title: 'No New Templates',
            description: `All ${skipped} template(s) already exist.`,
          }
        )
      // With 3 created and 2 skipped, the description ends in " 2 already existed."; with none
      // skipped nothing is added.
      const existingNote = skipped > 0 ? ` ${skipped} already existed.` : ''
      return {
        title: 'Templates Loaded',
        description: `Added ${created} ${subcategoryNoun(created)}.${existingNote}`,
      }
    },
    errorToast: ERROR_TOAST,
  })

  const templates = open.data
  // Only names within the chosen category count, in lower case, so the same name in another
  // category does not block a template.
  const existingNames = subcategories
    .filter((row) => row.category_id === categoryId)
    .map((row) => row.name.toLowerCase())
  const dialog = templates && (
    <>
      {step === 'category' && (
        <TemplateCategoryPicker
          onClose={close}
          onSelectCategory={(id) => {
            // The caller has to take over the new id, because the next step reads its name and its
            // existing rows through `categoryId`.
            onCategoryChange(id)
            setStep('rows')
          }}
          categories={categories}
          categoriesWithTemplates={templates.getStarterSubcategoryCategoryNames()}
          templatesOf={templates.getStarterSubcategories}
        />
      )}
      {step === 'rows' && (
        <SubcategoryTemplatesModal
          // Resets the selection when what is left to add changes.
          key={existingNames.join('|')}
          onClose={close}
          onSubmit={add.mutate}
          categoryName={categoryName}
          templates={templates.getStarterSubcategories(categoryName)}
          existingSubcategories={existingNames}
          isLoading={add.isPending}
        />
      )}
    </>
  )
  return { start: () => open.mutate(), dialog }
}
