import { BrandLogo, type BrandLogoProps } from '@/foundation/deployment/brand-logo'
import { useBranding, useNameForLogo } from '@/foundation/deployment/use-branding'
import { cn } from '@/ui/cn'

/** Whose program this is. Nothing shows until that is known, and an agency without a logo shows its name. */
export function AuthBrand({ variant, className }: Pick<BrandLogoProps, 'variant' | 'className'>) {
  const { ready } = useBranding()
  const name = useNameForLogo()
  if (name) {
    return (
      <span className="flex min-h-10 items-center text-center font-semibold text-ink text-xl tracking-tight">
        {name}
      </span>
    )
  }
  return (
    <BrandLogo
      variant={variant}
      className={cn('w-auto max-w-56 object-contain', !ready && 'invisible', className)}
    />
  )
}
