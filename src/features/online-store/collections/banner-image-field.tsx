/*
 * Renders one banner slot of a form in one of two states: a preview with its actions while `url`
 * holds an address, or a dashed upload button while it doesn't. It keeps no state of its own. The
 * parent passes in the address and whether an upload is running, and hears of clicks through
 * `onPick` and `onRemove`. Both states take the same `aspect`, so the frame keeps its shape when
 * an image arrives or is removed.
 */
import { ExternalLink, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, buttonStyles } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'

interface BannerImageFieldProps {
  label: string
  icon: ReactNode
  url: string | null
  uploading: boolean
  onPick: () => void
  onRemove: () => void
  /** The frame's width divided by its height. */
  aspect: number
}

export function BannerImageField({
  label,
  icon,
  url,
  uploading,
  onPick,
  onRemove,
  aspect,
}: BannerImageFieldProps) {
  return (
    <fieldset className="flex min-w-0 flex-col gap-1.5 text-sm">
      <legend className="mb-1.5 flex items-center gap-1.5 text-ink-soft [&_svg]:size-4">
        {icon}
        {label}
      </legend>
      {url ? (
        <>
          <img
            src={url}
            alt={label}
            style={{ aspectRatio: aspect }}
            className="w-full rounded-lg object-cover"
          />
          <div className="flex items-center gap-1">
            <Button size="sm" className="mr-auto" busy={uploading} onClick={onPick}>
              Replace
            </Button>
            {/^(https?:\/\/|\/)/i.test(url) && (
              <a
                href={url}
                target="_blank"
                rel="noopener noreferrer"
                aria-label="Open full image in a new tab"
                title="Open full image in a new tab"
                className={buttonStyles({ variant: 'ghost', size: 'sm' })}
              >
                <ExternalLink />
              </a>
            )}
            <IconButton size="sm" label={`Remove ${label.toLowerCase()}`} icon={<X />} onClick={onRemove} />
          </div>
        </>
      ) : (
        <button
          type="button"
          disabled={uploading}
          onClick={onPick}
          style={{ aspectRatio: aspect }}
          className="focus-ring grid w-full place-items-center rounded-lg border border-line-strong border-dashed text-ink-soft hover:bg-canvas"
        >
          {uploading ? <Spinner /> : 'Upload'}
        </button>
      )}
    </fieldset>
  )
}
