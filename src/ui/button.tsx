/*
 * Defines the look of buttons and the button itself. The styles stand apart from the component so
 * that links can wear them; hover colours are written twice because `enabled:` doesn't match an
 * anchor. The component adds a busy state, an icon and a description taken from the row around it.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { type ComponentProps, type ReactNode, use } from 'react'
import { cn } from '@/ui/cn'
import { RowTitleId } from '@/ui/row-title'
import { Spinner } from '@/ui/spinner'

/** The look of a button, for links that lead on like one: `<Link className={buttonStyles()}>`. */
export const buttonStyles = cva(
  [
    'focus-ring tap inline-flex shrink-0 select-none items-center justify-center whitespace-nowrap rounded-lg border font-medium',
    'transition-colors duration-100 disabled:cursor-not-allowed disabled:opacity-50',
    'aria-disabled:cursor-not-allowed [&_svg]:shrink-0',
  ],
  {
    variants: {
      variant: {
        primary:
          'border-transparent bg-brand-600 text-white enabled:hover:bg-brand-700 [a]:hover:bg-brand-700',
        secondary: 'border-line-strong bg-surface text-ink enabled:hover:bg-canvas [a]:hover:bg-canvas',
        ghost:
          'border-transparent text-ink-soft enabled:hover:bg-ink/6 enabled:hover:text-ink [a]:hover:bg-ink/6 [a]:hover:text-ink',
        danger: 'border-transparent bg-danger text-white enabled:hover:bg-danger-ink [a]:hover:bg-danger-ink',
      },
      size: {
        sm: 'h-8 gap-1.5 px-2.5 text-sm [&_svg]:size-3.5',
        md: 'h-9 gap-2 px-3.5 text-sm [&_svg]:size-4',
        lg: 'h-12 gap-2 px-5 text-base [&_svg]:size-5',
      },
    },
    defaultVariants: { variant: 'secondary', size: 'md' },
  },
)

export interface ButtonProps extends ComponentProps<'button'>, VariantProps<typeof buttonStyles> {
  /** Work that this button began is running: it keeps the focus, shows a spinner and ignores clicks. */
  busy?: boolean
  /**
   * Gives way to the spinner while `busy`.
   */
  icon?: ReactNode
}

/**
 * `rest` is spread first, so the attributes set after it win. `type` defaults to `button`, since
 * HTML's own default would submit a surrounding form. A busy button is marked with `aria-disabled`
 * because `disabled` would take it out of the focus order; its clicks are therefore stopped by
 * hand, and `preventDefault` keeps a submit button from sending its form again.
 */
export function Button({
  variant,
  size,
  busy = false,
  icon,
  type = 'button',
  className,
  onClick,
  children,
  ...rest
}: ButtonProps) {
  // Buttons with the same words in many rows can be told apart by the row title that describes
  // them. A caller's own `aria-describedby` takes precedence.
  const rowTitleId = use(RowTitleId)
  return (
    <button
      {...rest}
      aria-describedby={rest['aria-describedby'] ?? rowTitleId}
      type={type}
      aria-busy={busy || undefined}
      aria-disabled={busy || rest['aria-disabled']}
      onClick={busy ? (event) => event.preventDefault() : onClick}
      className={cn(buttonStyles({ variant, size }), className)}
    >
      {busy ? <Spinner /> : icon}
      {children}
    </button>
  )
}
