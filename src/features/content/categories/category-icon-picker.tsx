/*
 * A form control for choosing a category icon by name from a searchable grid in a popover. The
 * chosen name belongs to the parent and changes through onValueChange; whether the popover is open
 * and what is searched are kept here.
 */
import { ChevronDown, X } from 'lucide-react'
import { createElement, useState } from 'react'
import { Button } from '@/ui/button'
import { useFieldControl } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Popover } from '@/ui/popover'
import { SearchField } from '@/ui/search-field'
import { CMS_CATEGORY_ICON_NAMES, categoryIconOrDefault, getCategoryIcon } from './category-icons'

interface CategoryIconPickerProps {
  /** An icon's name, or '' for none. */
  value: string
  /**
   * Receives '' when the choice is cleared.
   */
  onValueChange: (name: string) => void
  placeholder?: string
}

export function CategoryIconPicker({
  value,
  onValueChange,
  placeholder = 'Select an icon',
}: CategoryIconPickerProps) {
  const { id } = useFieldControl()
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  // Empty for a name without an icon. The trigger then shows the placeholder, while the clear
  // button and the "Selected" line still appear, since they depend on value.
  const Chosen = getCategoryIcon(value)
  // A search of spaces alone lists every icon. Case is ignored, so "book" would match "BookOpen".
  const names = CMS_CATEGORY_ICON_NAMES.filter(
    (name) => !search.trim() || name.toLowerCase().includes(search.toLowerCase()),
  )
  const choose = (name: string) => {
    onValueChange(name)
    setOpen(false)
    // The search text outlives the popover's content because it is held in this component; without
    // this reset the next opening would start filtered.
    setSearch('')
  }
  // The clear button lies over the trigger as its sibling, since one button may not contain
  // another. It works without opening the popover.
  return (
    <div className="relative">
      <Popover
        label="Icons"
        open={open}
        onOpenChange={setOpen}
        className="flex w-80 flex-col gap-2"
        trigger={
          <Button id={id} icon={Chosen && <Chosen />} className="w-full justify-start font-normal">
            {Chosen ? value : <span className="text-ink-faint">{placeholder}</span>}
            <ChevronDown aria-hidden="true" className={open ? 'ml-auto rotate-180' : 'ml-auto'} />
          </Button>
        }
      >
        <SearchField
          label="Search icons"
          placeholder="Search icons..."
          className="sm:w-full"
          value={search}
          onValueChange={setSearch}
        />
        <div className="grid max-h-56 grid-cols-6 justify-items-center gap-1 overflow-y-auto">
          {names.map((name) => (
            <IconButton
              key={name}
              label={name}
              icon={createElement(categoryIconOrDefault(name))}
              variant={name === value ? 'primary' : 'ghost'}
              aria-pressed={name === value}
              onClick={() => choose(name)}
            />
          ))}
        </div>
        {names.length === 0 && <p className="py-4 text-center text-ink-soft text-sm">No icons found</p>}
        {value && <p className="text-ink-soft text-xs">{`Selected: ${value}`}</p>}
      </Popover>
      {value && (
        <IconButton
          label="Clear icon"
          icon={<X />}
          size="sm"
          className="absolute inset-y-0 right-9 my-auto"
          onClick={() => onValueChange('')}
        />
      )}
    </div>
  )
}
