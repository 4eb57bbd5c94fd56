/*
 * Shows a chosen picture with a button to remove it, and nothing for an empty url; clearing the
 * value is left to onRemove.
 */
import { X } from 'lucide-react'
import { IconButton } from '@/ui/icon-button'
import { Picture } from './picture'

export function FeaturedImagePreview({ url, onRemove }: { url: string; onRemove: () => void }) {
  if (!url) return null
  return (
    <div className="flex items-start gap-2">
      <Picture url={url} alt="Featured" icon={null} className="h-32 max-w-[80%] rounded-lg" />
      <IconButton label="Remove featured image" icon={<X />} size="sm" onClick={onRemove} />
    </div>
  )
}
