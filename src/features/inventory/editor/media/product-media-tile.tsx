/*
 * Draws one gallery item as a square preview with an action bar and an alt text line below it. The
 * tile changes no data itself: each action reports the item's id to the parent, and the new state
 * comes back through `item`. The only local state is the alt text being typed, which exists from
 * the click on the text until Enter or loss of focus.
 */
import { ExternalLink, FileText, Play, Star, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { ProductMedia } from '@/services/products/product-media'
import { Badge } from '@/ui/badge'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'

/**
 * Enforced by the input while typing; a longer text that is already stored is still shown.
 */
const LONGEST_ALT_TEXT = 200
/**
 * Shared by the preview link and the icon buttons, so that they look alike although one is an
 * anchor.
 */
const ACTION = 'size-8 rounded-full border-line bg-surface px-0 text-ink'

/**
 * The callbacks are required even for a read-only tile, which never calls them.
 */
export interface ProductMediaTileProps {
  item: ProductMedia
  onDelete: (id: string) => void
  onSetPrimary: (id: string) => void
  onAltTextChange: (id: string, text: string) => void
  readOnly?: boolean
}

/**
 * Chooses by `media_type`, not by the file's extension. Whatever is neither image nor video ends
 * up as a document with its file name.
 */
function Preview({ item }: { item: ProductMedia }) {
  if (item.media_type === 'image') {
    return (
      <img
        src={item.url}
        alt={item.alt_text || 'Product media'}
        loading="lazy"
        className="size-full object-cover"
      />
    )
  }
  // Loads only the metadata and has no controls: the play icon is decoration, and the video is
  // watched through the link that opens a new tab.
  if (item.media_type === 'video') {
    return (
      <>
        <video
          src={item.url}
          muted
          preload="metadata"
          aria-label={item.alt_text || 'Product video'}
          className="size-full object-cover brightness-75"
        />
        <span className="absolute inset-0 m-auto grid size-10 place-items-center rounded-full bg-surface/90">
          <Play aria-hidden="true" className="size-4" />
        </span>
      </>
    )
  }
  // The last part of the path serves as the name: `a/b/manual.pdf` gives `manual.pdf`.
  return (
    <div className="flex size-full flex-col items-center justify-center gap-2 p-3 text-ink-soft">
      <FileText aria-hidden="true" className="size-6" />
      <span className="max-w-full truncate text-xs">{item.url.split('/').at(-1)}</span>
    </div>
  )
}

/**
 * Switches between a text and an input in the same place. It takes the tile's full props because
 * the tile passes them on as they are.
 */
function AltText({ item, onAltTextChange, readOnly }: ProductMediaTileProps): ReactNode {
  // A missing alt text counts as empty, so opening the input and leaving it blank is no change.
  const storedText = item.alt_text ?? ''
  // Null means that nothing is being edited. An empty string can't mean that, because it is what
  // remains when the user clears the input.
  const [text, setText] = useState<string | null>(null)
  // Closes the input before reporting, so the stored text shows until the parent supplies the new
  // one. With "Red shoe" stored, leaving it as it is reports nothing, while clearing it reports an
  // empty text.
  const finish = () => {
    setText(null)
    if (text !== null && text !== storedText) onAltTextChange(item.id, text)
  }
  if (text !== null) {
    return (
      <Input
        size="sm"
        autoFocus
        aria-label="Alt text"
        placeholder="Alt text…"
        maxLength={LONGEST_ALT_TEXT}
        value={text}
        onValueChange={setText}
        onBlur={finish}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return
          // Inside a form, Enter would otherwise submit the whole form instead of finishing this
          // text.
          event.preventDefault()
          finish()
        }}
      />
    )
  }
  const words = storedText || <span className="text-ink-faint italic">Add alt text…</span>
  if (readOnly) return <p className="truncate text-ink-soft text-xs">{words}</p>
  return (
    <button
      type="button"
      title={storedText || 'Click to add alt text'}
      onClick={() => setText(storedText)}
      className="focus-ring tap-height w-full truncate rounded-sm text-left text-ink-soft text-xs hover:text-ink"
    >
      {words}
    </button>
  )
}

/** One picture, video or document of a product. */
export function ProductMediaTile(props: ProductMediaTileProps) {
  const { item, onDelete, onSetPrimary, readOnly } = props
  // Tells the preview links of several tiles apart for screen readers; the file name steps in when
  // there is no alt text.
  const name = item.alt_text || item.url.split('/').at(-1)
  // The action bar is hidden only for fine pointers such as a mouse, and appears on hover or
  // keyboard focus; on touch screens, which have no hover, it stays visible. The star button is
  // left out for videos, documents and the current primary image, in line with `setPrimary` in the
  // gallery hook, which accepts images only.
  return (
    <li className="flex min-w-0 flex-col gap-1.5">
      <div
        className={cn(
          'group relative aspect-square overflow-hidden rounded-lg border bg-canvas',
          item.is_primary ? 'border-brand-600 ring-1 ring-brand-600' : 'border-line',
        )}
      >
        <Preview item={item} />
        {item.is_primary && (
          <Badge tone="brand" icon={<Star aria-hidden="true" />} className="absolute top-2 left-2">
            Primary
          </Badge>
        )}
        <div className="absolute inset-x-0 bottom-0 flex justify-center gap-2 bg-ink/40 p-2 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100 pointer-fine:opacity-0">
          <a
            href={item.url}
            target="_blank"
            rel="noopener noreferrer"
            title="Preview in a new tab"
            aria-label={`Preview ${name} in a new tab`}
            className={cn(buttonStyles({ size: 'sm' }), 'tap', ACTION)}
          >
            <ExternalLink aria-hidden="true" />
          </a>
          {!readOnly && item.media_type === 'image' && !item.is_primary && (
            <IconButton
              size="sm"
              variant="secondary"
              label="Set as primary"
              icon={<Star />}
              className={ACTION}
              onClick={() => onSetPrimary(item.id)}
            />
          )}
          {!readOnly && (
            <IconButton
              size="sm"
              variant="secondary"
              label="Delete"
              icon={<Trash2 />}
              className={ACTION}
              onClick={() => onDelete(item.id)}
            />
          )}
        </div>
      </div>
      <AltText {...props} />
    </li>
  )
}
