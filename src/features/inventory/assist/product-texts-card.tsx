/*
 * Shows the proposed texts of one product as an editable card. It is fully controlled: inputs read
 * their values from edit, and every change goes out through onEdit as just the changed fields,
 * which the parent must merge and pass back. Fields for description, brand, subcategory and
 * category appear only where the proposal has them, while the SEO fields are always there.
 * Rejecting a proposal dims the card but leaves its inputs usable.
 */
import { memo } from 'react'
import { Badge } from '@/ui/badge'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { SearchableSelect } from '@/ui/searchable-select'
import { Textarea } from '@/ui/textarea'
import type { EnhancerEdit, EnhancerSuggestion, StoredTexts } from './product-texts'
import { CATCH_ALL_CATEGORY } from './seo-prompt'

export interface ProductTextsLabels {
  accept: string
  unnamed: string
  description: string
  brand: string
  subcategory: string
  /** Under the subcategory of a product that has no category. */
  noCategory: string
}

export interface ProductTextsCardProps {
  /**
   * The proposal itself stays as it was; it decides which optional fields are shown and supplies
   * the stored texts for the hints.
   */
  texts: EnhancerSuggestion
  edit: EnhancerEdit
  labels: ProductTextsLabels
  /**
   * The proposal is handed back with the changes, so one function can serve all cards. Keep that
   * function's identity stable between renders, or memo can't skip the cards that didn't change.
   */
  onEdit: (texts: EnhancerSuggestion, changes: Partial<EnhancerEdit>) => void
  /** Where a product can be moved to. */
  categories?: readonly string[]
}

/**
 * Marks the optional proposals that change more than SEO texts. The element takes nothing from a
 * card, so one instance serves them all.
 */
const verify = <Badge tone="warning">Please verify</Badge>

/** The proposed texts for one product, to accept, edit or reject. */
export const ProductTextsCard = memo(function ProductTextsCard({
  texts,
  edit,
  labels,
  onEdit,
  categories = [],
}: ProductTextsCardProps) {
  // Binds this card's proposal, so that the inputs name only the field they change.
  const change = (changes: Partial<EnhancerEdit>) => onEdit(texts, changes)
  // A blank name would leave the section and the category select without a usable accessible
  // label.
  const name = texts.name.trim() || labels.unnamed
  // Tells the merchant which stored text would be lost. With 'Own title' stored and 'New title' in
  // the input, the hint reads Replaces “Own title”; it goes away once the input equals the stored
  // text again.
  const replacedHint = (field: keyof StoredTexts) => {
    // Missing, null and blank stored texts all end up falsy here, so they give no hint.
    const text = texts.stored?.[field]?.trim()
    return text && text !== edit[field] ? `Replaces “${text}”` : undefined
  }
  return (
    <section
      aria-label={name}
      className={cn('mb-3 rounded-xl border border-line p-4', !edit.accepted && 'opacity-60')}
    >
      <header className="mb-3 flex items-center justify-between gap-3">
        <h3 className="min-w-0 truncate font-medium text-ink text-sm">{name}</h3>
        <Checkbox
          label={labels.accept}
          checked={edit.accepted}
          onCheckedChange={(accepted) => change({ accepted })}
        />
      </header>
      <div className="grid gap-3 sm:grid-cols-2">
        <Field label="SEO Title" hint={replacedHint('seo_title')}>
          <Input value={edit.seo_title} onValueChange={(seo_title) => change({ seo_title })} />
        </Field>
        <Field label="SEO Keywords (comma-separated)" hint={replacedHint('seo_keywords')}>
          <Input value={edit.seo_keywords} onValueChange={(seo_keywords) => change({ seo_keywords })} />
        </Field>
        <Field label="SEO Description" className="sm:col-span-2" hint={replacedHint('seo_description')}>
          <Textarea
            rows={2}
            value={edit.seo_description}
            onValueChange={(seo_description) => change({ seo_description })}
          />
        </Field>
        {texts.description !== undefined && (
          <Field
            label={labels.description}
            aside={verify}
            className="sm:col-span-2"
            hint={replacedHint('description')}
          >
            <Textarea
              rows={2}
              value={edit.description}
              onValueChange={(description) => change({ description })}
            />
          </Field>
        )}
        {texts.brand !== undefined && (
          <Field label={labels.brand} aside={verify}>
            <Input value={edit.brand} onValueChange={(brand) => change({ brand })} />
          </Field>
        )}
        {texts.subcategory !== undefined && (
          <Field
            label={labels.subcategory}
            aside={verify}
            hint={texts.categoryId ? undefined : labels.noCategory}
          >
            <Input value={edit.subcategory} onValueChange={(subcategory) => change({ subcategory })} />
          </Field>
        )}
        {texts.category !== undefined && (
          <div className="flex flex-col gap-2 sm:col-span-2">
            <Checkbox
              label={`Move out of “${CATCH_ALL_CATEGORY}” into a better category`}
              hint={`Currently in “${CATCH_ALL_CATEGORY}”. AI suggested this based on the product’s name and type.`}
              checked={edit.applyCategory}
              onCheckedChange={(applyCategory) => change({ applyCategory })}
            />
            <SearchableSelect
              aria-label={`Category of ${name}`}
              options={categories.map((category) => ({ value: category, label: category }))}
              value={edit.category}
              onChange={(category) => change({ category })}
              disabled={!edit.applyCategory}
            />
          </div>
        )}
      </div>
    </section>
  )
})
