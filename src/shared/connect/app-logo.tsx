import { AppWindow } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'

interface AppLogoProps {
  url: string | null | undefined
  alt?: string
  className?: string
  /** Stands in for a logo that is missing or doesn't load. */
  fallback?: ReactNode
}

/** An application's logo, or a neutral mark when it has none that loads. */
export function AppLogo({
  url,
  alt = '',
  className,
  fallback = <AppWindow aria-hidden="true" className="size-1/2 text-ink-faint" />,
}: AppLogoProps) {
  const [brokenUrl, setBrokenUrl] = useState<string>()
  return (
    <span
      className={cn(
        'grid size-10 shrink-0 place-items-center overflow-hidden rounded-lg border border-line bg-canvas',
        className,
      )}
    >
      {url && url !== brokenUrl ? (
        <img
          src={url}
          alt={alt}
          referrerPolicy="no-referrer"
          className="size-full min-h-0 object-contain"
          onError={() => setBrokenUrl(url)}
        />
      ) : (
        fallback
      )}
    </span>
  )
}
