import { Link } from 'react-router'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { cn } from '@/ui/cn'
import { useShopName } from './use-shop-title'

export function ShopBrand() {
  const name = useShopName()
  // While the configuration loads the link is transparent rather than absent, so it keeps its
  // place in the row.
  const { branding, isLoading } = useDeploymentConfig()
  // 'Blue Market Hall' gives 'Blue' in bold and 'Market Hall' in a lighter weight; a single word
  // leaves the second part empty.
  const [first, ...rest] = name.split(' ')
  return (
    <Link
      to="/"
      className={cn(
        'focus-ring tap-height flex w-fit shrink-0 items-center gap-2 rounded-lg text-lg tracking-tight',
        isLoading && 'opacity-0',
      )}
    >
      {branding.logo_url?.match(/^https?:\/\//) ? (
        <img src={branding.logo_url} alt="" className="size-8 rounded-lg object-contain" />
      ) : (
        <span
          aria-hidden="true"
          className="grid size-8 place-items-center rounded-lg bg-ink font-bold text-surface"
        >
          {[...name][0]}
        </span>
      )}
      <span className="max-w-[36vw] truncate font-semibold">
        {first} <span className="font-normal text-ink-soft">{rest.join(' ')}</span>
      </span>
    </Link>
  )
}
