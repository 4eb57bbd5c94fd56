import { useState } from 'react'
import { chainUpwards, type Subcategory } from '@/services/taxonomy/subcategory-tree'
import { SubcategoryImageField } from '@/shared/taxonomy/subcategory-image-field'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { SearchableSelect } from '@/ui/searchable-select'
import { Textarea } from '@/ui/textarea'

const LONGEST_NAME = 100
const LONGEST_DESCRIPTION = 500
const TOP_LEVEL = 'none'

export interface SubcategoryValues {
  name: string
  /** Left out when empty. */
  description?: string
  category_id: string
  parent_id: string | null
  image: string | null
}

export interface SubcategoryFormModalProps {
  isOpen: boolean
  onClose: () => void
  /** Saves the values, says how that went and closes the dialog. */
  onSubmit: (values: SubcategoryValues) => Promise<void>
  categories: readonly { id: string; name: string }[]
  /** The store's: the parents to choose from. */
  subcategories?: readonly Subcategory[]
  excludeParentIds?: ReadonlySet<string>
  /** The subcategory to change; without it one is added. */
  initialData?: Pick<Subcategory, 'id' | 'name' | 'description' | 'category_id' | 'parent_id' | 'image'>
  /** The one category that it may stand in. */
  selectedCategory?: string
}

interface FormErrors {
  name?: string
  category_id?: string
  description?: string
}

function validate({
  name,
  description,
  category_id,
}: Record<'name' | 'description' | 'category_id', string>) {
  const errors: FormErrors = {}
  if (!name.trim()) errors.name = 'Subcategory name is required'
  else if (name.length > LONGEST_NAME) errors.name = 'Subcategory name must be less than 100 characters'
  if (!category_id) errors.category_id = 'Category is required'
  if (description.length > LONGEST_DESCRIPTION) {
    errors.description = 'Description must be less than 500 characters'
  }
  return errors
}

function SubcategoryForm({
  onClose,
  onSubmit,
  categories,
  subcategories = [],
  excludeParentIds,
  initialData,
  selectedCategory = '',
}: SubcategoryFormModalProps) {
  const empty = {
    name: '',
    description: '',
    category_id: selectedCategory,
    parent_id: null as string | null,
    image: null as string | null,
  }
  const [form, setForm] = useState({
    ...empty,
    ...initialData,
    description: initialData?.description ?? '',
  })
  const [errors, setErrors] = useState<FormErrors>({})
  const [isSaving, setIsSaving] = useState(false)
  const [isUploading, setIsUploading] = useState(false)
  const change = (changes: Partial<typeof form>) => setForm((now) => ({ ...now, ...changes }))

  const editedId = initialData?.id ?? null
  const { name, description, category_id, parent_id, image } = form
  const category = categories.find(({ id }) => id === category_id)
  const parents = subcategories.filter(
    (one) => one.category_id === category_id && one.id !== editedId && !excludeParentIds?.has(one.id),
  )
  const ancestors = chainUpwards(parent_id, subcategories).filter(({ id }) => id !== editedId)
  const above = [...(category ? [category] : []), ...ancestors.reverse()]

  const submit = async () => {
    const found = validate(form)
    setErrors(found)
    if (Object.keys(found).length > 0 || isSaving || isUploading) return
    setIsSaving(true)
    const said = description.trim()
    try {
      await onSubmit({
        name: name.trim(),
        ...(said && { description: said }),
        category_id,
        parent_id,
        image,
      })
      setForm(empty)
    } catch {
      // The owner has said what went wrong; what was typed stays.
    }
    setIsSaving(false)
  }

  const [label, working] = initialData ? ['Update', 'Updating...'] : ['Create', 'Creating...']
  return (
    <Dialog
      title={initialData ? 'Edit Subcategory' : 'Add Subcategory'}
      onClose={onClose}
      onSubmit={submit}
      bodyClassName="flex flex-col gap-4"
      footer={
        <>
          <Button disabled={isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="primary" busy={isSaving} disabled={isUploading}>
            {isSaving ? working : label}
          </Button>
        </>
      }
    >
      <Field label="Category" required error={errors.category_id}>
        <SearchableSelect
          options={categories.map((one) => ({ value: one.id, label: one.name }))}
          value={category_id}
          onChange={(value) => value !== category_id && change({ category_id: value, parent_id: null })}
          placeholder="No category selected"
          searchPlaceholder="Search categories…"
          emptyText="No categories found"
          disabled={isSaving || selectedCategory !== ''}
        />
      </Field>
      <Field
        label="Parent subcategory"
        hint={
          category_id
            ? 'Optional — nest this under another subcategory of the same category to build a multi-level hierarchy.'
            : 'Select a category first to choose a parent subcategory.'
        }
      >
        <SearchableSelect
          options={[
            { value: TOP_LEVEL, label: 'None (top-level)' },
            ...parents.map((one) => ({ value: one.id, label: one.name })),
          ]}
          value={parent_id ?? TOP_LEVEL}
          onChange={(value) => change({ parent_id: value === TOP_LEVEL ? null : value })}
          placeholder="None (top-level)"
          searchPlaceholder="Search subcategories…"
          emptyText="No subcategories"
          disabled={isSaving || !category_id}
        />
      </Field>
      {category_id && (
        <div className="rounded-lg bg-canvas px-3 py-2">
          <p className="text-ink-faint text-xs">Location</p>
          <p className="mt-0.5 break-words text-ink-soft">
            {above.map((one) => `${one.name} › `)}
            <span className="font-medium text-brand-700">
              {name.trim() || (initialData ? 'This subcategory' : 'New subcategory')}
            </span>
          </p>
        </div>
      )}
      <Field
        label="Subcategory Name"
        required
        error={errors.name}
        hint={<span className="tabular-nums">{`${name.length}/${LONGEST_NAME} characters`}</span>}
      >
        <Input
          value={name}
          onValueChange={(value) => change({ name: value })}
          placeholder="Enter subcategory name"
          maxLength={LONGEST_NAME}
          disabled={isSaving}
          autoComplete="off"
        />
      </Field>
      <Field
        label="Description"
        error={errors.description}
        hint={
          description && (
            <span className="tabular-nums">{`${description.length}/${LONGEST_DESCRIPTION} characters`}</span>
          )
        }
      >
        <Textarea
          value={description}
          onValueChange={(value) => change({ description: value })}
          placeholder="Enter subcategory description (optional)"
          maxLength={LONGEST_DESCRIPTION}
          disabled={isSaving}
        />
      </Field>
      <SubcategoryImageField
        subcategoryId={editedId}
        image={image}
        onChange={(url) => change({ image: url })}
        isUploading={isUploading}
        onUploadingChange={setIsUploading}
        disabled={isSaving}
      />
    </Dialog>
  )
}

/** Adds a subcategory or changes one. Its owner saves what it gives; only an edited one's image is saved at once. */
export function SubcategoryFormModal(props: SubcategoryFormModalProps) {
  if (!props.isOpen) return null
  // Another subcategory to edit fills the form anew.
  return <SubcategoryForm key={JSON.stringify(props.initialData)} {...props} />
}
