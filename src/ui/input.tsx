import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { useFieldControl } from '@/ui/field'

type InputSize = 'sm' | 'md' | 'lg'

const HEIGHT = { sm: 'h-8 text-sm', md: 'h-9 text-sm', lg: 'h-12 text-base' }
const PADDING = { sm: 'px-2.5', md: 'px-3', lg: 'px-3.5' }

// Text of 16 px on touch: phones zoom into a field with less.
const FRAME =
  'w-full min-w-0 rounded-lg border border-line-strong bg-surface text-ink transition-colors duration-100 hover:border-ink-faint pointer-coarse:text-base'

/** The look of every box to type or choose in, for native controls that have none of their own here. */
export function inputStyles(size: InputSize = 'md'): string {
  return cn(
    FRAME,
    'tap-height text-ellipsis outline-none placeholder:text-ink-faint focus:border-brand-600 focus:ring-1 focus:ring-brand-600',
    'aria-invalid:border-danger aria-invalid:focus:ring-danger',
    '[&[readonly]]:bg-canvas disabled:cursor-not-allowed disabled:border-line disabled:bg-canvas disabled:text-ink-faint',
    HEIGHT[size],
    PADDING[size],
  )
}

export interface InputProps extends Omit<ComponentProps<'input'>, 'size'> {
  size?: InputSize
  /**
   * An icon, a currency, a unit or a small button inside the box, before or after the value. Pass `false` while there is
   * none yet: an input that gains its first one remounts, and whoever types in it loses the focus.
   */
  leading?: ReactNode
  trailing?: ReactNode
  onValueChange?: (value: string) => void
}

export function Input({
  size = 'md',
  leading,
  trailing,
  onValueChange,
  onChange,
  type = 'text',
  className,
  ...rest
}: InputProps) {
  const props = {
    ...rest,
    ...useFieldControl(rest),
    type,
    onChange: (event: React.ChangeEvent<HTMLInputElement>) => {
      onChange?.(event)
      onValueChange?.(event.target.value)
    },
  }
  if (leading === undefined && trailing === undefined)
    return <input {...props} className={cn(inputStyles(size), className)} />
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the input itself; this is for a click beside it.
    <div
      onMouseDown={(event) => {
        if (event.target instanceof Element && event.target.closest('input, button, a')) return
        event.preventDefault()
        event.currentTarget.querySelector('input')?.focus()
      }}
      className={cn(
        FRAME,
        'tap-height flex cursor-text items-center gap-2 text-ink-faint [&>svg]:size-4 [&>svg]:shrink-0',
        'has-[input:focus]:border-brand-600 has-[input:focus]:ring-1 has-[input:focus]:ring-brand-600',
        'has-[input[aria-invalid=true]]:border-danger has-[input[aria-invalid=true]:focus]:ring-danger',
        'has-[input[readonly]]:bg-canvas has-[input:disabled]:cursor-not-allowed has-[input:disabled]:border-line has-[input:disabled]:bg-canvas',
        HEIGHT[size],
        PADDING[size],
        className,
      )}
    >
      {leading}
      <input
        {...props}
        className="h-full w-full min-w-0 flex-1 bg-transparent text-ink outline-none placeholder:text-ink-faint disabled:cursor-not-allowed disabled:text-ink-faint"
      />
      {trailing}
    </div>
  )
}
