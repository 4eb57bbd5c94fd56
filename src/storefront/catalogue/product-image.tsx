import { type ComponentProps, useState } from 'react'
import { cn } from '@/ui/cn'

const PLACEHOLDER = '/placeholder-product.png'

interface ProductImageProps extends Omit<ComponentProps<'img'>, 'src'> {
  src: string | null | undefined
  alt: string
}

/** A product's picture, or the placeholder when it has none or it fails to load. */
export function ProductImage({ src, alt, className, ...rest }: ProductImageProps) {
  const [broken, setBroken] = useState<typeof src>()
  return (
    <img
      loading="lazy"
      decoding="async"
      {...rest}
      src={src && src !== broken ? src : PLACEHOLDER}
      alt={alt}
      onError={() => setBroken(src)}
      className={cn('bg-line-soft object-cover', className)}
    />
  )
}
