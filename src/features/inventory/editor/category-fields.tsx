/*
 * Lets a product's category and subcategory be chosen, and a missing subcategory be created on the
 * spot. Both choices live in the form; the chosen category decides which subcategories are loaded,
 * and choosing another one empties the subcategory. A newly created subcategory is put into the
 * cached list, selected in the form, and then the modal closes.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useWatch } from 'react-hook-form'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { Category } from '@/services/taxonomy/category-service'
import { createSubcategory, getAllSubcategories } from '@/services/taxonomy/subcategory-service'
import { SearchableSelectField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { SubcategoryFormModal, type SubcategoryValues } from '@/shared/taxonomy/subcategory-form-modal'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { SearchableSelect } from '@/ui/searchable-select'
import type { DetailsValues } from './shared-fields'

export interface CategoryFieldsProps {
  form: ZodForm<DetailsValues>
  /**
   * Leads the cache keys written below, so it must be the store that the query hook reads for;
   * otherwise a new subcategory would land in another cache entry.
   */
  storeId: string | null
  categories: readonly Pick<Category, 'id' | 'name' | 'active'>[]
  subcategoryPlaceholder: string
  /** The subcategory can be cleared without choosing another. */
  allowClear?: boolean
}

/**
 * Disabled entries stay selectable and are only marked: "Shoes" with active false reads "Shoes
 * (disabled)", while null counts as enabled.
 */
const optionsOf = (entries: readonly { id: string; name: string; active: boolean | null }[]) =>
  entries.map(({ id, name, active }) => ({
    value: id,
    label: active === false ? `${name} (disabled)` : name,
  }))

/** A product's category and subcategory. */
export function CategoryFields({
  form,
  storeId,
  categories,
  subcategoryPlaceholder,
  allowClear = false,
}: CategoryFieldsProps) {
  const [category, subcategory] = useWatch({ control: form.control, name: ['category', 'subcategory'] })
  // Without shouldDirty, setValue would leave the form's dirty state as it was, and the change
  // would not count as unsaved.
  const setSubcategory = (id: string) => form.setValue('subcategory', id, { shouldDirty: true })
  const queryClient = useQueryClient()
  const [isAdding, setIsAdding] = useState(false)
  const key = ['subcategories', 'of', category]
  // The category is part of the key, so each has its own cached list. Nothing is requested while
  // it is empty.
  const { data, isPending, isError, refetch } = useStoreQuery(
    key,
    (store) => getAllSubcategories(store, category),
    { enabled: category !== '' },
  )
  // A list of one, or an empty one if the chosen id is not among the categories, because the modal
  // takes a list.
  const chosenCategory = categories.filter(({ id }) => id === category)

  const add = useStoreMutation({
    mutationFn: (store, values: SubcategoryValues) => createSubcategory(values, store),
    onSuccess: (newSubcategory) => {
      // Any entry with the same id is dropped before the new one is appended, so it can't appear
      // twice. A list not yet cached starts empty.
      queryClient.setQueryData<(typeof newSubcategory)[]>([storeId, ...key], (now = []) => [
        ...now.filter(({ id }) => id !== newSubcategory.id),
        newSubcategory,
      ])
      // Marks the store's subcategory lists, also those of other categories, as stale without
      // fetching now; a later use can fetch them.
      void queryClient.invalidateQueries({ queryKey: [storeId, 'subcategories'], refetchType: 'none' })
      // Follows the cache update because the select shows an id only if the loaded list contains
      // it.
      setSubcategory(newSubcategory.id)
      setIsAdding(false)
    },
    successToast: ({ name }) => ({
      title: 'Success',
      description: `Subcategory "${name}" has been created.`,
    }),
    errorToast: { title: 'Error', description: 'Failed to create subcategory. Please try again.' },
  })

  // An id that the loaded list lacks appears as no selection, but the form keeps it until
  // something else is chosen.
  return (
    <>
      <SearchableSelectField
        form={form}
        name="category"
        label="Category"
        required
        options={optionsOf(categories)}
        onValueChange={() => setSubcategory('')}
        placeholder="No category selected"
        searchPlaceholder="Search categories…"
        emptyText="No categories found"
      />
      {category && (
        <Field
          label="Subcategory"
          aside="(Optional)"
          error={
            isError && (
              <>
                {'The subcategories could not be loaded. '}
                <button type="button" className="focus-ring underline" onClick={() => refetch()}>
                  Try again
                </button>
              </>
            )
          }
        >
          <div className="flex gap-2">
            <SearchableSelect
              options={optionsOf(data ?? [])}
              value={data?.some(({ id }) => id === subcategory) ? subcategory : ''}
              onChange={setSubcategory}
              placeholder={subcategoryPlaceholder}
              searchPlaceholder="Search subcategories…"
              emptyText="No subcategories found"
              loading={isPending && !isError}
              onMissing={refetch}
              allowClear={allowClear}
            />
            <Button icon={<Plus />} onClick={() => setIsAdding(true)}>
              Add
            </Button>
          </div>
        </Field>
      )}
      {isAdding && (
        <SubcategoryFormModal
          onClose={() => setIsAdding(false)}
          onSubmit={add.mutateAsync}
          categories={chosenCategory}
          selectedCategory={category}
        />
      )}
    </>
  )
}
