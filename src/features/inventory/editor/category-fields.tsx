import { useQueryClient } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { Category } from '@/services/taxonomy/category-service'
import { createSubcategory, getAllSubcategories } from '@/services/taxonomy/subcategory-service'
import { SubcategoryFormModal, type SubcategoryValues } from '@/shared/taxonomy/subcategory-form-modal'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { SearchableSelect } from '@/ui/searchable-select'

interface Filed {
  category: string
  subcategory: string
}

export interface CategoryFieldsProps extends Filed {
  storeId: string | null
  categories: readonly Pick<Category, 'id' | 'name' | 'active'>[]
  onChange: (filed: Filed) => void
  error?: string
  subcategoryPlaceholder: string
  /** The subcategory can be taken back without choosing another. */
  allowClear?: boolean
}

const optionsOf = (entries: readonly { id: string; name: string; active: boolean | null }[]) =>
  entries.map(({ id, name, active }) => ({
    value: id,
    label: active === false ? `${name} (disabled)` : name,
  }))

/** A product's category and subcategory. */
export function CategoryFields({
  storeId,
  categories,
  category,
  subcategory,
  onChange,
  error,
  subcategoryPlaceholder,
  allowClear = false,
}: CategoryFieldsProps) {
  const queryClient = useQueryClient()
  const [isAdding, setIsAdding] = useState(false)
  const key = ['subcategories', 'of', category]
  const { data, isPending, isError, refetch } = useStoreQuery(
    key,
    (store) => getAllSubcategories(store, category),
    { enabled: category !== '' },
  )
  const chosen = categories.filter(({ id }) => id === category)

  const add = useStoreMutation({
    mutationFn: (store, values: SubcategoryValues) => createSubcategory(values, store),
    onSuccess: (created) => {
      queryClient.setQueryData<(typeof created)[]>([storeId, ...key], (now = []) => [
        ...now.filter(({ id }) => id !== created.id),
        created,
      ])
      void queryClient.invalidateQueries({ queryKey: [storeId, 'subcategories'], refetchType: 'none' })
      onChange({ category, subcategory: created.id })
      setIsAdding(false)
    },
    successToast: ({ name }) => ({
      title: 'Success',
      description: `Subcategory "${name}" has been created.`,
    }),
    errorToast: { title: 'Error', description: 'Failed to create subcategory. Please try again.' },
  })

  return (
    <>
      <Field label="Category" required error={error}>
        <SearchableSelect
          options={optionsOf(categories)}
          value={category}
          onChange={(next) => next !== category && onChange({ category: next, subcategory: '' })}
          placeholder="No category selected"
          searchPlaceholder="Search categories…"
          emptyText="No categories found"
        />
      </Field>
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
              onChange={(next) => onChange({ category, subcategory: next })}
              placeholder={subcategoryPlaceholder}
              searchPlaceholder="Search subcategories…"
              emptyText="No subcategories found"
              loading={isPending && !isError}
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
          categories={chosen}
          selectedCategory={category}
        />
      )}
    </>
  )
}
