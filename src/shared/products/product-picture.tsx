import { Package } from 'lucide-react'
import { useState } from 'react'
import { cn } from '@/ui/cn'

/** A product's square picture, or a placeholder when it has none or it fails to load. */
export function ProductPicture({ url, className }: { url: string | null; className?: string }) {
  const [failedUrl, setFailedUrl] = useState<string>()
  const frame = cn('aspect-square w-10 shrink-0 rounded-lg bg-ink/6', className)
  if (url && url !== failedUrl) {
    return (
      <img
        src={url}
        alt=""
        loading="lazy"
        onError={() => setFailedUrl(url)}
        className={cn(frame, 'object-cover')}
      />
    )
  }
  return (
    <span className={cn(frame, 'grid place-items-center text-ink-faint')}>
      <Package aria-hidden="true" className="size-2/5 max-h-10" />
    </span>
  )
}
