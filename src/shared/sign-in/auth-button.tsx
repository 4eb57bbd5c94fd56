import type { ReactNode } from 'react'
import { Button, type ButtonProps } from '@/ui/button'
import { cn } from '@/ui/cn'

export interface AuthButtonProps extends Pick<ButtonProps, 'type' | 'disabled' | 'onClick' | 'icon'> {
  children: ReactNode
  /** The work that the button began is running; the caller's label says which. */
  loading?: boolean
  variant?: 'primary' | 'secondary'
}

/** The next step of a sign-in card, over its whole width. */
export function AuthButton({ loading, variant = 'primary', type = 'submit', ...rest }: AuthButtonProps) {
  return (
    <Button
      {...rest}
      type={type}
      variant={variant}
      busy={loading}
      size="lg"
      className={cn(
        'w-full aria-disabled:opacity-60',
        variant === 'primary' && 'shadow-[0_6px_16px_-6px_rgb(var(--brand-600)/0.5)]',
      )}
    />
  )
}
