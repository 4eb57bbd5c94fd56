import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

export function AuthCard({ className, ...rest }: ComponentProps<'section'>) {
  return (
    <section
      {...rest}
      className={cn(
        'rounded-[calc(var(--mv-radius)*2)] border border-line-soft bg-surface p-6 sm:p-9',
        'shadow-[0_1px_2px_rgb(11_14_20/0.04),0_12px_32px_-12px_rgb(11_14_20/0.1)]',
        className,
      )}
    />
  )
}
