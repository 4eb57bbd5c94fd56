/*
 * Opens a floating layer beside its trigger; Radix places it and handles opening and closing. The
 * content is drawn through a portal, so a parent that clips or scrolls doesn't cut it off, and it
 * scrolls within the height that Radix finds free.
 */
import { Popover as Radix } from 'radix-ui'
import type { ReactElement, ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { POPUP } from '@/ui/popup-styles'

export interface PopoverProps {
  /** The button that opens it. */
  trigger: ReactElement
  children: ReactNode
  /**
   * Without it Radix keeps the state. With it the owner must act on `onOpenChange`, or the layer
   * stays as it is.
   */
  open?: boolean
  onOpenChange?: (open: boolean) => void
  align?: 'start' | 'center' | 'end'
  /** What is in it, for screen readers. */
  label?: string
  className?: string
}

export function Popover({
  trigger,
  children,
  open,
  onOpenChange,
  align = 'start',
  label,
  className,
}: PopoverProps) {
  // `asChild` merges Radix's handlers and ref into `trigger`, which must pass them on to its
  // element.
  return (
    <Radix.Root open={open} onOpenChange={onOpenChange}>
      <Radix.Trigger asChild>{trigger}</Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          aria-label={label}
          align={align}
          sideOffset={6}
          collisionPadding={8}
          // A dialog beneath stops every wheel that reaches the document.
          onWheel={(event) => event.stopPropagation()}
          onTouchMove={(event) => event.stopPropagation()}
          className={cn(
            POPUP,
            'max-h-(--radix-popover-content-available-height) w-72 max-w-[calc(100vw-1rem)] overflow-y-auto p-3',
            className,
          )}
        >
          {children}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}
