/*
 * Lets the user pick a template for the sheet, or start creating one. The recommended template is
 * worked out from the product's category and shown on top as long as the search is empty; below it
 * comes the list of all templates, narrowed by the search. Both places draw their entries with the
 * same card function. A click hands the template to the parent, and the search text is the only
 * state kept here.
 */
import { useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import type { SpecificationTemplate } from '@/services/specifications/specification-records'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { SearchField } from '@/ui/search-field'
import { recommendedTemplate } from './sheet-rules'

/**
 * The number of field labels on a card; the rest are summed up, so a template with 6 fields shows
 * 4 labels and '+2 more', and one with 4 shows no sum.
 */
const FIELDS_SHOWN = 4

interface ChooserProps {
  /**
   * Used both to find the recommendation and in its heading, so it should be a name fit for
   * display.
   */
  productCategory: string
  availableTemplates: SpecificationTemplate[]
  onTemplateSelect: (template: SpecificationTemplate) => void
  onCreate: () => void
}

export function SpecificationTemplateChooser({
  productCategory,
  availableTemplates,
  onTemplateSelect,
  onCreate,
}: ChooserProps) {
  const [search, setSearch] = useState('')
  // Taken from all templates and not from the matches, so a search can't move the badge to another
  // template. It is undefined if there are none, and the section on top is then left out.
  const recommended = recommendedTemplate(availableTemplates, productCategory)
  // Searches the names alone, not the fields, and keeps the given order.
  const matches = availableTemplates.filter(({ name }) => matchesSearch([name], search))

  // A plain function that returns a button, not a component, so it can use the props and the
  // recommendation directly. Comparing by identity works because the recommendation is an element
  // of the same array. The recommended template may be drawn twice, once on top and once in the
  // grid; the two have different parents, so their equal keys don't clash. A className of false
  // lets callers write a condition inline.
  const card = (template: SpecificationTemplate, className?: string | false) => (
    <button
      key={template.id}
      type="button"
      onClick={() => onTemplateSelect(template)}
      className={cn(
        'flex min-w-0 flex-col gap-1 rounded-lg border border-line p-3 text-left hover:border-brand-600',
        className,
      )}
    >
      <span className="font-medium text-ink">
        {template.name} {template === recommended && <Badge tone="brand">Recommended</Badge>}
      </span>
      <span className="text-ink-soft text-xs">{formatCount(template.fields.length, 'field')} configured</span>
      <span className="mt-1 flex flex-wrap gap-1">
        {template.fields.slice(0, FIELDS_SHOWN).map((field) => (
          <Badge key={field.id}>{field.field_label}</Badge>
        ))}
        {template.fields.length > FIELDS_SHOWN && (
          <Badge>+{template.fields.length - FIELDS_SHOWN} more</Badge>
        )}
      </span>
    </button>
  )

  // The message about no matches depends on a search. With an empty search and no templates, the
  // heading and the button for creating one remain.
  return (
    <div className="flex min-h-0 flex-col gap-4 overflow-y-auto p-5 text-sm">
      <div>
        <h3 className="font-semibold text-ink">Choose Specification Template</h3>
        <p className="text-ink-soft">Select a template that matches your product category for quick setup</p>
      </div>
      <div>
        <SearchField
          label="Search templates"
          placeholder="Search templates..."
          value={search}
          onValueChange={setSearch}
        />
      </div>
      {!search && recommended && (
        <section className="flex flex-col gap-2">
          <h4 className="font-medium text-ink">Recommended for {productCategory}</h4>
          {card(recommended, 'border-brand-600')}
        </section>
      )}
      <div className="flex items-center justify-between gap-2">
        <h4 className="font-medium text-ink">All Templates</h4>
        <Button size="sm" onClick={onCreate}>
          Create Custom Template
        </Button>
      </div>
      <div className="grid gap-2 sm:grid-cols-2">
        {matches.map((template) => card(template, template === recommended && 'bg-canvas'))}
      </div>
      {search && matches.length === 0 && (
        <EmptyState
          title={`No templates found matching "${search}"`}
          action={<Button onClick={onCreate}>Create a new template</Button>}
        />
      )}
    </div>
  )
}
