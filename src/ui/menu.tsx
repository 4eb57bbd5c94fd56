import { Check } from 'lucide-react'
import { DropdownMenu as Radix } from 'radix-ui'
import type { ComponentProps, ReactElement, ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { POPUP, POPUP_ROW } from '@/ui/popup-styles'

export type OpeningPress = 'key' | 'pointer'

/** As it does on every later press of a key. */
const focusFirstItem = (menu: HTMLElement | null) =>
  menu?.querySelector<HTMLElement>('[role=menuitem]')?.focus()

export interface MenuProps {
  /** The button that opens it. */
  trigger: ReactElement
  /** `MenuItem`, `MenuCheckItem`, `MenuHeading` and `MenuSeparator`. */
  children: ReactNode
  align?: 'start' | 'end'
  /** The press that came before the menu itself: then it opens at once. */
  openedBy?: OpeningPress
  className?: string
}

export function Menu({ trigger, children, align = 'end', openedBy, className }: MenuProps) {
  return (
    // Modal, it would hide a page from screen readers whose controls still take the focus.
    <Radix.Root modal={false} defaultOpen={openedBy !== undefined}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          ref={openedBy === 'key' ? focusFirstItem : undefined}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          className={cn(
            POPUP,
            'max-h-(--radix-dropdown-menu-content-available-height) min-w-44 max-w-[calc(100vw-1rem)] overflow-y-auto p-1',
            className,
          )}
        >
          {children}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}

const ITEM = cn(
  POPUP_ROW,
  'data-disabled:cursor-not-allowed data-highlighted:bg-ink/6 data-disabled:opacity-50 [&_svg]:text-ink-faint',
)

export interface MenuItemProps extends ComponentProps<typeof Radix.Item> {
  tone?: 'default' | 'danger'
}

/** What it does runs in `onSelect`. A link goes inside with `asChild`, an icon before the text. */
export function MenuItem({ tone = 'default', className, ...rest }: MenuItemProps) {
  return (
    <Radix.Item
      {...rest}
      className={cn(
        ITEM,
        tone === 'danger' && 'text-danger-ink data-highlighted:bg-danger-surface [&_svg]:text-danger',
        className,
      )}
    />
  )
}

export function MenuCheckItem({ children, className, ...rest }: ComponentProps<typeof Radix.CheckboxItem>) {
  return (
    <Radix.CheckboxItem {...rest} className={cn(ITEM, className)}>
      <span className="size-4">
        <Radix.ItemIndicator>
          <Check className="text-brand-600" />
        </Radix.ItemIndicator>
      </span>
      {children}
    </Radix.CheckboxItem>
  )
}

export function MenuHeading({ children }: { children: ReactNode }) {
  return <Radix.Label className="px-2 pt-2 pb-1 font-medium text-ink-faint text-xs">{children}</Radix.Label>
}

export function MenuSeparator() {
  return <Radix.Separator className="-mx-1 my-1 h-px bg-line-soft" />
}
