import { Link, type LinkProps } from 'react-router'
import { cn } from '@/ui/cn'

/** A link to a neighbouring page, inside or below a sign-in card. */
export function AuthLink({ className, ...rest }: LinkProps) {
  return (
    <Link
      {...rest}
      className={cn(
        'focus-ring tap-around relative rounded-sm font-medium text-brand-600 hover:underline',
        className,
      )}
    />
  )
}
