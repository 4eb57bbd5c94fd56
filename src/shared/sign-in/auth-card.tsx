import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'

/** The controls of a card are a little finer than in the back office; on touch their text stays large enough not to be zoomed to. */
const MEASURES =
  '[--mv-radius:var(--auth-radius)] [--text-sm:0.84375rem] [--text-base:0.90625rem] pointer-coarse:[--text-base:1rem]'

export function AuthCard({ className, ...rest }: ComponentProps<'section'>) {
  return (
    <section
      {...rest}
      className={cn(
        MEASURES,
        'rounded-[calc(var(--mv-radius)*1.5)] border border-line-soft bg-surface p-6 sm:p-9',
        'shadow-[0_1px_2px_rgb(11_14_20/0.04),0_12px_32px_-12px_rgb(11_14_20/0.1)]',
        className,
      )}
    />
  )
}
