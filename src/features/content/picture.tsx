/*
 * Shows a lazily loaded image, or an icon in a box of the same classes when there is no url or
 * loading failed.
 */
import { Image } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'

interface PictureProps {
  url: string | null | undefined
  alt?: string
  /** Stands in for a picture that is missing or fails to load; null shows nothing then. */
  icon?: ReactNode
  className?: string
}

export function Picture({ url, alt = '', icon = <Image aria-hidden="true" />, className }: PictureProps) {
  // Holds the url that failed rather than a flag, so a new url is tried without any reset.
  const [failedUrl, setFailedUrl] = useState<string>()
  if (url && url !== failedUrl) {
    return (
      <img
        src={url}
        alt={alt}
        loading="lazy"
        onError={() => setFailedUrl(url)}
        className={cn('shrink-0 object-cover', className)}
      />
    )
  }
  return (
    icon && (
      <span
        className={cn('grid shrink-0 place-items-center bg-ink/6 text-ink-faint [&_svg]:size-5', className)}
      >
        {icon}
      </span>
    )
  )
}
