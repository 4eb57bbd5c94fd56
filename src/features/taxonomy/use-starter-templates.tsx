import { useState } from 'react'
import { batchCreateSubcategories, getAllSubcategories } from '@/services/taxonomy/subcategory-service'
import { toast } from '@/ui/toast'
import { tellFailure } from './failures'
import type { StarterSubcategory } from './starter-subcategories/template'
import { subcategoryNoun } from './subcategory-rows'
import { SubcategoryTemplatesModal } from './subcategory-templates-modal'
import { TemplateCategoryPicker } from './template-category-picker'
import type { useSubcategories } from './use-subcategories'

const FAILURE = 'Failed to load templates. Please try again.'

type Templates = typeof import('./starter-subcategories/templates')

/** Creates the chosen rows and what stands below them; says how many came and how many of the rows were there. */
async function createStarters(chosen: readonly StarterSubcategory[], category_id: string, storeId: string) {
  const own = chosen.map(({ name, description }) => ({ name, description, category_id }))
  const first = await batchCreateSubcategories(own, storeId)
  if (!chosen.some(({ children }) => children)) return first

  const parents = new Map(
    (await getAllSubcategories(storeId))
      .filter((one) => one.category_id === category_id && !one.parent_id)
      .map((one) => [one.name.toLowerCase(), one.id]),
  )
  const below = chosen.flatMap(({ name, children = [] }) => {
    const parent_id = parents.get(name.toLowerCase())
    return parent_id ? children.map((child) => ({ ...child, category_id, parent_id })) : []
  })
  const second = await batchCreateSubcategories(below, storeId)
  return { ...first, created: first.created + second.created, errors: [...first.errors, ...second.errors] }
}

/** The way from the button "Templates" to subcategories that a merchant needn't type. */
export function useStarterTemplates(
  storeId: string | null,
  taxonomy: ReturnType<typeof useSubcategories>,
  categoryId: string,
  onCategoryChange: (categoryId: string) => void,
) {
  const { categories, subcategories, reload } = taxonomy
  const [templates, setTemplates] = useState<Templates | null>(null)
  const [step, setStep] = useState<'category' | 'rows' | null>(null)
  const [isBusy, setIsBusy] = useState(false)
  const categoryName = categories.find(({ id }) => id === categoryId)?.name ?? ''

  const start = async () => {
    const loaded = await import('./starter-subcategories/templates').catch(() => null)
    if (!loaded) {
      tellFailure(FAILURE)
      return
    }
    setTemplates(loaded)
    if (!categoryId) setStep('category')
    else if (loaded.hasStarterSubcategories(categoryName)) setStep('rows')
    else {
      toast({
        title: 'No Templates Available',
        description: 'No pre-defined templates are available for this category.',
      })
    }
  }

  const loadStarterTemplates = async (chosen: readonly StarterSubcategory[]) => {
    if (!storeId || !categoryId) return
    setIsBusy(true)
    try {
      const { created, skipped, errors } = await createStarters(chosen, categoryId, storeId)
      await reload()
      if (errors.length > 0) throw new Error(errors[0])
      if (created > 0) {
        const added = `Added ${created} ${subcategoryNoun(created)}.`
        const known = skipped > 0 ? ` ${skipped} already existed.` : ''
        toast({ title: 'Templates Loaded', description: added + known })
      } else if (skipped > 0) {
        toast({ title: 'No New Templates', description: `All ${skipped} template(s) already exist.` })
      }
      setStep(null)
    } catch {
      tellFailure(FAILURE)
    }
    setIsBusy(false)
  }

  const dialog = templates && (
    <>
      <TemplateCategoryPicker
        isOpen={step === 'category'}
        onClose={() => setStep(null)}
        onSelectCategory={(id) => {
          onCategoryChange(id)
          setStep('rows')
        }}
        categories={categories}
        categoriesWithTemplates={templates.getStarterSubcategoryCategoryNames()}
        templatesOf={templates.getStarterSubcategories}
      />
      <SubcategoryTemplatesModal
        isOpen={step === 'rows' && categoryId !== ''}
        onClose={() => setStep(null)}
        onSubmit={loadStarterTemplates}
        categoryName={categoryName}
        templates={templates.getStarterSubcategories(categoryName)}
        existingSubcategories={subcategories
          .filter((one) => one.category_id === categoryId)
          .map((one) => one.name.toLowerCase())}
        isLoading={isBusy}
      />
    </>
  )
  return { start, dialog }
}
