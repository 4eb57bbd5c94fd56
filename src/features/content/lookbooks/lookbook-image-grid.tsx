/*
 * Shows a lookbook's images as a grid, from which an image can be removed or opened in the hotspot
 * editor. The grid keeps only the index of the image being edited; the list belongs to the parent,
 * and each change is handed up as a complete new list. Saving in the editor replaces the hotspots
 * of that one image and leaves the others as they are.
 */
import { Crosshair, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { IconButton } from '@/ui/icon-button'
import { Picture } from '../picture'
import { HotspotEditor } from './hotspot-editor'
import type { LookbookImage } from './lookbooks-service'

interface LookbookImageGridProps {
  images: LookbookImage[]
  /**
   * Receives a new array each time; the given images are never changed in place.
   */
  onChange: (images: LookbookImage[]) => void
}

export function LookbookImageGrid({ images, onChange }: LookbookImageGridProps) {
  // -1 means that no editor is open. An index is used and not the url, since the same picture may
  // occur twice.
  const [editedIndex, setEditedIndex] = useState(-1)
  // Undefined for -1, which keeps the editor closed.
  const editedImage = images[editedIndex]
  // Must stay below the useState call, as hooks have to run in the same order on every render.
  if (images.length === 0)
    return <p className="py-4 text-center text-ink-soft text-sm">Add images to your lookbook</p>
  return (
    <>
      <ul className="grid grid-cols-2 gap-3 sm:grid-cols-4">
        {images.map(({ url, hotspots = [] }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may be in the list twice.
          <li key={index} className="group relative">
            <button
              type="button"
              aria-label={`Image ${index + 1}`}
              className="focus-ring block w-full rounded-lg"
              onClick={() => setEditedIndex(index)}
            >
              <Picture url={url} alt={`Image ${index + 1}`} className="aspect-square w-full rounded-lg" />
            </button>
            <div className="absolute top-1.5 right-1.5 flex gap-1 opacity-0 focus-within:opacity-100 group-hover:opacity-100 pointer-coarse:opacity-100">
              <IconButton
                label="Edit hotspots"
                icon={<Crosshair />}
                variant="secondary"
                size="sm"
                onClick={() => setEditedIndex(index)}
              />
              <IconButton
                label="Remove image"
                icon={<Trash2 />}
                variant="secondary"
                size="sm"
                onClick={() => onChange(images.filter((_, at) => at !== index))}
              />
            </div>
            {hotspots.length > 0 && (
              <span className="pointer-events-none absolute bottom-1.5 left-1.5 rounded-full bg-ink px-2 py-0.5 text-white text-xs">
                {formatCount(hotspots.length, 'hotspot')}
              </span>
            )}
          </li>
        ))}
      </ul>
      {editedImage && (
        <HotspotEditor
          imageUrl={editedImage.url}
          hotspots={editedImage.hotspots ?? []}
          onSave={(hotspots) =>
            onChange(images.map((image, at) => (at === editedIndex ? { ...image, hotspots } : image)))
          }
          onClose={() => setEditedIndex(-1)}
        />
      )}
    </>
  )
}
