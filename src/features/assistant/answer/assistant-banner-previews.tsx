/*
 * Shows the banners of an answer as framed previews, desktop ones first, each of which can be
 * enlarged or opened in a new tab. The state holds the banner being viewed and not just a flag, so
 * a single dialog serves all the previews, and null closes it. Wording and proportions are looked
 * up by slot.
 */
import { Maximize2 } from 'lucide-react'
import { useState } from 'react'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import type { AssistantBanner } from '../ask-service'

const BANNER_SLOT_LABELS = { desktop: 'Desktop', mobile: 'Mobile' }
/**
 * The ratio holds a preview's space before its lazy image has loaded. An image of other
 * proportions is cropped to fit; the dialog sets no ratio and shows it whole.
 */
const BANNER_SLOT_ASPECT_RATIOS = { desktop: '21 / 9', mobile: '4 / 5' }

const titleOf = ({ slot }: AssistantBanner) => `${BANNER_SLOT_LABELS[slot]} banner`

/**
 * A new tab keeps the conversation open. `noopener` denies the opened page a handle on this
 * window, and `noreferrer` withholds the referring address.
 */
function OpenLink({ url, children }: { url: string; children: string }) {
  return (
    <a
      href={url}
      target="_blank"
      rel="noopener noreferrer"
      className="focus-ring text-brand-700 hover:underline"
    >
      {children}
    </a>
  )
}

export function AssistantBannerPreviews({ banners }: { banners?: AssistantBanner[] }) {
  // Has to stay above the early return, since React needs the same hooks in the same order on each
  // render.
  const [viewedBanner, setViewedBanner] = useState<AssistantBanner | null>(null)
  if (!banners?.length) return null
  // `toSorted` returns a copy, so the caller's array keeps its order. With a mobile `a` and a
  // desktop `b` the result is 1 - 0 = 1, which puts `b` first; banners of the same slot give 0 and
  // stay as they were.
  const desktopFirst = banners.toSorted((a, b) => Number(b.slot === 'desktop') - Number(a.slot === 'desktop'))
  return (
    <div className="flex flex-col gap-2 text-xs">
      {desktopFirst.map((banner) => (
        <figure
          key={banner.url}
          className={cn(
            'overflow-hidden rounded-lg border border-line bg-surface',
            banner.slot === 'mobile' && 'max-w-48',
          )}
        >
          <button
            type="button"
            aria-label={`Expand the ${banner.slot} banner`}
            onClick={() => setViewedBanner(banner)}
            className="focus-ring group relative block w-full"
          >
            <img
              src={banner.url}
              alt={titleOf(banner)}
              loading="lazy"
              style={{ aspectRatio: BANNER_SLOT_ASPECT_RATIOS[banner.slot] }}
              className="w-full object-cover"
            />
            <Maximize2
              aria-hidden="true"
              className="absolute top-2 right-2 size-6 rounded-md bg-ink/60 p-1 text-white opacity-0 group-hover:opacity-100"
            />
          </button>
          <figcaption className="flex justify-between px-2.5 py-1.5 text-ink-soft">
            {BANNER_SLOT_LABELS[banner.slot]}
            <OpenLink url={banner.url}>Open</OpenLink>
          </figcaption>
        </figure>
      ))}
      <p className="text-ink-faint">
        Saved to the promotion — you can replace it any time from the promotion form.
      </p>
      {viewedBanner && (
        <Dialog
          title={titleOf(viewedBanner)}
          description={<OpenLink url={viewedBanner.url}>Open full size</OpenLink>}
          className="sm:max-w-4xl"
          onClose={() => setViewedBanner(null)}
        >
          <img
            src={viewedBanner.url}
            alt={titleOf(viewedBanner)}
            className="mx-auto max-h-[68dvh] rounded-lg"
          />
        </Dialog>
      )}
    </div>
  )
}
