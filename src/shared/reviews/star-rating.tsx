/*
 * Draws five stars and fills those up to the rating. There are no halves: 3.7 fills three, though
 * the label read to screen readers says 3.7.
 */
import { Star } from 'lucide-react'
import { cn } from '@/ui/cn'

export function StarRating({ rating, size = 'sm' }: { rating: number; size?: 'sm' | 'lg' }) {
  return (
    <span role="img" aria-label={`${rating} out of 5 stars`} className="inline-flex gap-0.5">
      {[1, 2, 3, 4, 5].map((star) => (
        <Star
          key={star}
          aria-hidden="true"
          className={cn(
            size === 'lg' ? 'size-5' : 'size-3.5',
            star <= rating ? 'fill-warning text-warning' : 'text-line-strong',
          )}
        />
      ))}
    </span>
  )
}
