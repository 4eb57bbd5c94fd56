import { Command } from 'cmdk'
import { Check, ChevronDown, Plus, Search, X } from 'lucide-react'
import { Popover } from 'radix-ui'
import { type ReactNode, startTransition, useEffect, useMemo, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { useFieldControl } from '@/ui/field'
import { findOptions } from '@/ui/find-options'
import { grouped } from '@/ui/grouped'
import { inputStyles } from '@/ui/input'
import { POPUP, POPUP_ROW } from '@/ui/popup-styles'
import { Spinner } from '@/ui/spinner'
import { type ReadAgain, useReadMissing } from '@/ui/use-read-missing'

export interface SelectOption {
  value: string
  label: string
  description?: string
  icon?: ReactNode
  group?: string
  /** Further words that find the option. */
  keywords?: readonly string[]
  disabled?: boolean
}

interface SharedProps {
  options: readonly SelectOption[]
  placeholder?: string
  searchPlaceholder?: string
  emptyText?: string
  disabled?: boolean
  size?: 'sm' | 'md' | 'lg'
  className?: string
  id?: string
  'aria-label'?: string
  /** The dialog around it begins here. */
  autoFocus?: boolean
  /** Whether a search finds an option by more than its words. */
  isAlsoFound?: (option: SelectOption, search: string) => boolean
  /** The caller searches, and passes what it found as `options`; nothing is filtered here. */
  onSearch?: (text: string) => void
  loading?: boolean
  /** Reads the options again, since a search finds none of them. */
  onMissing?: ReadAgain
  /** Offers to make an option of the text that was typed. */
  onCreate?: (text: string) => void
  allowClear?: boolean
  /** What a barcode scanner types into the search is the page's: its Enter would choose an option. */
  leavesScans?: boolean
  /** What gets the focus after a choice; the box itself, if there is nothing. */
  findNext?: () => HTMLElement | null
}

interface SingleProps {
  multiple?: false
  value?: string | null
  onChange: (value: string) => void
  values?: never
  onValuesChange?: never
}

interface MultipleProps {
  multiple: true
  values?: readonly string[]
  onValuesChange: (values: string[]) => void
  value?: never
  onChange?: never
}

export type SearchableSelectProps = SharedProps & (SingleProps | MultipleProps)

const CHIPS = 2
/** Room for every country; more rows would only make the list slow to open. */
const MOST_ROWS = 300
/** More than fit into view: these are drawn at once, on opening and at each letter, and the others after them. */
const FIRST_ROWS = 20

export function SearchableSelect(props: SearchableSelectProps) {
  const { options, placeholder = 'Select…', searchPlaceholder = 'Search…', emptyText = 'No results' } = props
  const { disabled = false, className, onSearch, loading = false, onCreate, allowClear = false } = props
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  const [highlighted, setHighlighted] = useState('')
  const control = useFieldControl(props)
  const box = useRef<HTMLButtonElement>(null)
  const hasChosen = useRef(false)
  const searchBox = useRef<HTMLInputElement>(null)
  const hasTyped = useRef(false)
  useEffect(() => {
    if (!open) return
    // A phone's keyboard takes half of the window, and the list finds its place beside the box.
    const keepInView = () => box.current?.scrollIntoView({ block: 'nearest' })
    window.addEventListener('resize', keepInView)
    return () => window.removeEventListener('resize', keepInView)
  }, [open])

  const selected = props.multiple ? (props.values ?? []) : props.value ? [props.value] : []
  const clearable = allowClear && selected.length > 0 && !disabled
  const clear = () => (props.multiple ? props.onValuesChange([]) : props.onChange(''))
  const choose = (value: string) => {
    if (props.multiple) {
      const label = options.find((option) => option.value === value)?.label
      if (!selected.includes(value)) props.onValuesChange([...selected, value])
      // A code that is scanned twice stays chosen.
      else if (!hasTyped.current || label?.toLowerCase() !== search.trim().toLowerCase())
        props.onValuesChange(selected.filter((other) => other !== value))
      hasTyped.current = false
      // The next code that is scanned takes the place of this one.
      if (document.activeElement === searchBox.current) searchBox.current?.select()
    } else {
      props.onChange(value)
      if (search) changeSearch('')
      hasChosen.current = true
      setOpen(false)
    }
  }
  const changeSearch = (text: string) => {
    hasTyped.current = true
    setSearch(text)
    onSearch?.(text)
  }

  const changeOpen = (opens: boolean) => {
    // A second Enter leaves the choice as it is.
    if (opens && props.value) setHighlighted(`option ${props.value}`)
    setOpen(opens)
  }

  const { isAlsoFound } = props
  // Of thousands of products, each search takes a while, and a key renders the list several times.
  const foundOptions = useMemo(
    () => (onSearch ? options : findOptions(options, search, isAlsoFound)),
    [onSearch, options, search, isAlsoFound],
  )
  const name = search.trim()
  // Also while they load: if that fails, the end of the second attempt must not begin a third.
  useReadMissing(open && name !== '' && foundOptions.length === 0, props.onMissing)
  const offersCreate =
    onCreate !== undefined &&
    name !== '' &&
    !options.some((option) => option.label.toLowerCase() === name.toLowerCase())
  const create = () => {
    onCreate?.(name)
    setSearch('')
    if (!props.multiple) setOpen(false)
  }

  return (
    <Popover.Root open={open} onOpenChange={changeOpen}>
      <div className={cn('relative w-full min-w-0', className)}>
        <Popover.Trigger
          {...control}
          ref={box}
          type="button"
          role="combobox"
          aria-haspopup="listbox"
          aria-label={props['aria-label']}
          data-autofocus={props.autoFocus || undefined}
          disabled={disabled}
          onKeyDown={(event) => {
            if (clearable && !open && (event.key === 'Delete' || event.key === 'Backspace')) clear()
          }}
          className={cn(
            inputStyles(props.size),
            'flex items-center gap-1.5 text-left [&_svg]:size-4 [&_svg]:shrink-0',
            clearable ? 'pr-14' : 'pr-8',
          )}
        >
          <ClosedValue {...{ options, selected, placeholder }} multiple={props.multiple === true} />
          <ChevronDown
            aria-hidden="true"
            className="-translate-y-1/2 pointer-events-none absolute top-1/2 right-2.5 text-ink-faint"
          />
        </Popover.Trigger>
        {clearable && (
          <button
            type="button"
            tabIndex={-1}
            aria-label="Clear selection"
            onClick={clear}
            className="absolute inset-y-0 right-8 grid w-6 place-items-center pointer-coarse:right-6 pointer-coarse:w-11 text-ink-faint hover:text-ink [&_svg]:size-3.5"
          >
            <X aria-hidden="true" />
          </button>
        )}
      </div>
      <Popover.Portal>
        <Popover.Content
          align="start"
          sideOffset={4}
          collisionPadding={8}
          // A dialog beneath stops every wheel that reaches the document.
          onWheel={(event) => event.stopPropagation()}
          onTouchMove={(event) => event.stopPropagation()}
          onCloseAutoFocus={(event) => {
            const next = hasChosen.current && props.findNext?.()
            hasChosen.current = false
            if (!next) return
            event.preventDefault()
            next.focus()
          }}
          className={cn(POPUP, 'w-(--radix-popover-trigger-width) min-w-48 max-w-[calc(100vw-1rem)]')}
        >
          <Command
            loop
            shouldFilter={false}
            label={searchPlaceholder}
            value={(onSearch || props.onMissing) && !loading ? rowOf(foundOptions, highlighted) : highlighted}
            onValueChange={setHighlighted}
          >
            <div className="flex items-center gap-2 border-line-soft border-b px-3">
              <Search aria-hidden="true" className="size-4 shrink-0 text-ink-faint" />
              <Command.Input
                ref={searchBox}
                value={search}
                onValueChange={changeSearch}
                placeholder={searchPlaceholder}
                data-scanner-input={props.leavesScans}
                // A code that nothing has gives way to the next one, too.
                onKeyDown={({ key, currentTarget }) =>
                  props.multiple && key === 'Enter' && currentTarget.select()
                }
                className="tap-height h-9 w-full min-w-0 bg-transparent outline-none placeholder:text-ink-faint pointer-coarse:text-base"
              />
            </div>
            {/* Outside the list, which may hold nothing but options. */}
            {loading ? (
              <Command.Loading>
                <span className="flex items-center justify-center gap-2 py-6 text-ink-faint">
                  <Spinner />
                  Searching…
                </span>
              </Command.Loading>
            ) : (
              <Command.Empty className="py-6 text-center text-ink-faint">{emptyText}</Command.Empty>
            )}
            <Command.List
              onMouseDown={(event) => {
                if (!props.multiple) return
                // The search keeps the focus for what is scanned next.
                event.preventDefault()
                hasTyped.current = false
              }}
              className="max-h-[min(20rem,calc(var(--radix-popover-content-available-height)-3rem))] scroll-py-1 overflow-y-auto p-1"
            >
              {!loading && (
                <>
                  <Options options={foundOptions} selected={selected} search={search} onChoose={choose} />
                  {offersCreate && (
                    <Command.Item
                      value={foundOptions.length > 0 ? 'create' : 'only create'}
                      onSelect={create}
                      className={cn(POPUP_ROW, 'font-medium text-brand-700 data-[selected=true]:bg-brand-50')}
                    >
                      <Plus aria-hidden="true" />
                      <span className="min-w-0 truncate">{`Create “${name}”`}</span>
                    </Command.Item>
                  )}
                </>
              )}
            </Command.List>
          </Command>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}

/**
 * The highlighted row, or the first one once a search has replaced the rows: Enter chooses it. Where creating was the
 * only choice, what is found after all comes first.
 */
function rowOf(options: readonly SelectOption[], highlighted: string) {
  const rows = options.filter((option) => !option.disabled).map((option) => `option ${option.value}`)
  return rows.includes(highlighted) || highlighted === 'create' ? highlighted : (rows[0] ?? 'only create')
}

interface ClosedValueProps {
  options: readonly SelectOption[]
  selected: readonly string[]
  placeholder: string
  multiple: boolean
}

function ClosedValue({ options, selected, placeholder, multiple }: ClosedValueProps) {
  if (selected.length === 0) return <span className="truncate text-ink-faint">{placeholder}</span>
  const chosenOptions = selected.flatMap((value) => options.find((option) => option.value === value) ?? [])
  if (!multiple) {
    const [option] = chosenOptions
    return (
      <>
        {option?.icon}
        <span className="truncate">{option ? option.label : selected[0]}</span>
      </>
    )
  }
  const chip = 'flex min-w-0 items-center gap-1 rounded-md bg-ink/6 px-1.5 text-xs leading-5 [&_svg]:size-3'
  return (
    <>
      {chosenOptions.slice(0, CHIPS).map((option) => (
        <span key={option.value} className={chip}>
          {option.icon}
          <span className="truncate">{option.label}</span>
        </span>
      ))}
      {chosenOptions.length > CHIPS && (
        <span className={cn(chip, 'shrink-0')}>{`+${chosenOptions.length - CHIPS}`}</span>
      )}
    </>
  )
}

interface OptionsProps {
  options: readonly SelectOption[]
  selected: readonly string[]
  search: string
  onChoose: (value: string) => void
}

function Options({ options, selected, search, onChoose }: OptionsProps) {
  const chosenValues = new Set(selected)
  const [completedFor, setCompletedFor] = useState<string>()
  useEffect(() => startTransition(() => setCompletedFor(search)), [search])
  const shownOptions = options.slice(0, completedFor === search ? MOST_ROWS : FIRST_ROWS)
  const hidden = options.length - MOST_ROWS
  const groups = grouped(shownOptions).map(([group, members]) => (
    <Command.Group
      key={group}
      heading={group || undefined}
      className="[&_[cmdk-group-heading]]:px-2 [&_[cmdk-group-heading]]:pt-2 [&_[cmdk-group-heading]]:pb-1 [&_[cmdk-group-heading]]:font-medium [&_[cmdk-group-heading]]:text-ink-faint [&_[cmdk-group-heading]]:text-xs"
    >
      {members.map((option) => {
        const on = chosenValues.has(option.value)
        return (
          <Command.Item
            key={option.value}
            value={`option ${option.value}`}
            disabled={option.disabled}
            aria-checked={on}
            onSelect={() => onChoose(option.value)}
            className={cn(
              POPUP_ROW,
              'data-[disabled=true]:cursor-not-allowed data-[selected=true]:bg-brand-100/70 data-[disabled=true]:opacity-50',
              on && 'bg-brand-50 font-medium',
            )}
          >
            <Check aria-hidden="true" className={cn('text-brand-600', !on && 'invisible')} />
            {option.icon}
            <span className="min-w-0 flex-1">
              <span className="wrap-anywhere block">{option.label}</span>
              {option.description && (
                <span className="wrap-anywhere line-clamp-2 font-normal text-ink-soft text-xs">
                  {option.description}
                </span>
              )}
            </span>
          </Command.Item>
        )
      })}
    </Command.Group>
  ))
  return (
    <>
      {groups}
      {hidden > 0 && (
        <p className="px-2 py-1.5 text-ink-faint text-xs">{`${hidden} more: type to find them`}</p>
      )}
    </>
  )
}
