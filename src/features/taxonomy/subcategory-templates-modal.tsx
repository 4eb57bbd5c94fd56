/*
 * Lets the user choose which starter subcategories to add to a category. The templates are split
 * by name into those the category already has, which are only listed, and those still available,
 * which get checkboxes. The selection is a set of names that starts with everything available. On
 * submit it is turned back into whole templates and handed to the caller, who does the saving and
 * reports progress through isLoading.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import type { StarterSubcategory } from './starter-subcategories/template'

export interface SubcategoryTemplatesModalProps {
  onClose: () => void
  /**
   * Gets the whole templates with their nested children, in the order of the templates and not in
   * that of the clicks.
   */
  onSubmit: (chosen: StarterSubcategory[]) => void
  categoryName: string
  templates: readonly StarterSubcategory[]
  /** The names that the category has, in lower case. */
  existingSubcategories: readonly string[]
  /**
   * While true, the dialog refuses to close, and Cancel, Select All and Deselect All are disabled,
   * so that a running submission keeps its dialog.
   */
  isLoading?: boolean
}

/**
 * A name identifies a template here, in the selection as well as in the React keys, so names must
 * be unique within one category's templates.
 */
const namesOf = (templates: readonly StarterSubcategory[]) => new Set(templates.map(({ name }) => name))

export function SubcategoryTemplatesModal({
  onClose,
  onSubmit,
  categoryName,
  templates,
  existingSubcategories,
  isLoading = false,
}: SubcategoryTemplatesModalProps) {
  // Only the template's name is lowered, because the other side already is: "Boots" counts as
  // added when the list holds "boots". A caller that passes mixed case would get such templates
  // offered again.
  const isAdded = ({ name }: StarterSubcategory) => existingSubcategories.includes(name.toLowerCase())
  // Only the top-level name decides. A template whose parent exists is listed as added, whatever
  // its children are.
  const available = templates.filter((template) => !isAdded(template))
  const addedTemplates = templates.filter(isAdded)
  // The initial set is worked out once, when the modal mounts. Later changes to the templates or
  // the existing names don't reselect anything, so the data should be there before the modal is
  // shown.
  const [selected, setSelected] = useState(() => namesOf(available))
  const toggle = (name: string, on: boolean) => {
    // Copied because React compares state by identity: changing the same Set in place would not
    // cause a render.
    const next = new Set(selected)
    if (on) next.add(name)
    else next.delete(name)
    setSelected(next)
  }
  const count = selected.size
  // Children are named in the hint of their parent but can't be chosen one by one. They go along
  // with it.
  return (
    <Dialog
      size="lg"
      title={`Load Templates for ${categoryName}`}
      description="Select subcategories to add to your store"
      onClose={() => !isLoading && onClose()}
      guarded={isLoading}
      bodyClassName="flex flex-col gap-3"
      footer={
        <>
          <Button disabled={isLoading} onClick={onClose}>
            Cancel
          </Button>
          <Button
            variant="primary"
            busy={isLoading}
            disabled={count === 0}
            onClick={() => onSubmit(available.filter(({ name }) => selected.has(name)))}
          >
            {isLoading ? 'Adding...' : `Add ${formatCount(count, 'Subcategory', 'Subcategories')}`}
          </Button>
        </>
      }
    >
      {available.length === 0 ? (
        <EmptyState
          icon={<Check />}
          title="All templates already added"
          description="You've already added all available subcategories for this category"
        />
      ) : (
        <>
          <div className="flex items-center gap-1 text-ink-soft">
            <p className="flex-1 tabular-nums">{`${count} of ${available.length} templates selected`}</p>
            <Button
              size="sm"
              variant="ghost"
              disabled={isLoading}
              onClick={() => setSelected(namesOf(available))}
            >
              Select All
            </Button>
            <Button size="sm" variant="ghost" disabled={isLoading} onClick={() => setSelected(new Set())}>
              Deselect All
            </Button>
          </div>
          <div className="grid gap-2 sm:grid-cols-2">
            {available.map(({ name, description, children }) => (
              <Checkbox
                key={name}
                checked={selected.has(name)}
                onCheckedChange={(on) => toggle(name, on)}
                label={<span className="font-medium">{name}</span>}
                hint={
                  <>
                    {description}
                    {children && (
                      <span className="mt-1 block">
                        {`Includes: ${children.map((child) => child.name).join(', ')}`}
                      </span>
                    )}
                  </>
                }
                className={cn(
                  'w-full min-w-0 rounded-lg border p-3 pointer-coarse:py-3',
                  selected.has(name)
                    ? 'border-brand-600 bg-brand-50/50'
                    : 'border-line hover:border-line-strong',
                )}
              />
            ))}
          </div>
        </>
      )}
      {addedTemplates.length > 0 && (
        <section>
          <h3 className="font-medium text-ink-soft">{`Already Added (${addedTemplates.length})`}</h3>
          <ul className="mt-2 grid gap-x-4 gap-y-2 sm:grid-cols-2">
            {addedTemplates.map(({ name, description }) => (
              <li key={name} className="flex gap-2 text-ink-faint">
                <Check aria-hidden="true" className="mt-0.5 size-4 shrink-0" />
                <span className="min-w-0">
                  {name}
                  <span className="block text-xs">{description}</span>
                </span>
              </li>
            ))}
          </ul>
        </section>
      )}
    </Dialog>
  )
}
