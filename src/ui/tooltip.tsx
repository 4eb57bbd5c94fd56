import { Tooltip as Radix } from 'radix-ui'
import type { ReactElement, ReactNode } from 'react'

export interface TooltipProps {
  content: ReactNode
  /** The control that it explains; it must be one that takes the focus. */
  children: ReactElement
  side?: 'top' | 'right' | 'bottom' | 'left'
}

/** A few words more than the control itself can hold; nothing that someone on a phone would miss. */
export function Tooltip({ content, children, side = 'top' }: TooltipProps) {
  return (
    <Radix.Provider delayDuration={300}>
      <Radix.Root>
        <Radix.Trigger asChild>{children}</Radix.Trigger>
        <Radix.Portal>
          <Radix.Content
            side={side}
            sideOffset={6}
            collisionPadding={8}
            className="z-50 max-w-64 text-pretty rounded-md bg-ink px-2 py-1 text-white text-xs motion-safe:animate-appear"
          >
            {content}
          </Radix.Content>
        </Radix.Portal>
      </Radix.Root>
    </Radix.Provider>
  )
}
