/*
 * Draws the frame shared by cards in this folder: a logo, a name with badges and a summary, and a
 * part that unfolds below. The card holds no folding state; its button calls onToggle, and the
 * parent answers with a new isExpanded. The smaller pieces after it are made to fill the unfolded
 * part.
 */
import { ChevronDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { AppLogo } from './app-logo'

export interface AppCardProps {
  name: string
  logoUrl: string | null
  badges: ReactNode
  /** The lines under the name. */
  summary: ReactNode
  /**
   * Stands above the name and shows whether or not the card is unfolded.
   */
  banner?: ReactNode
  actions?: ReactNode
  isExpanded: boolean
  onToggle: () => void
  /**
   * Mounted only while the card is unfolded, so state held inside is lost on folding.
   */
  children: ReactNode
}

/** An application or a client, with details that unfold. */
export function AppCard({
  name,
  logoUrl,
  badges,
  summary,
  banner,
  actions,
  isExpanded,
  onToggle,
  children,
}: AppCardProps) {
  return (
    <article aria-label={name} className="rounded-xl border border-line bg-surface text-sm">
      {banner && <div className="px-4 pt-4">{banner}</div>}
      <div className="flex flex-wrap items-center gap-3 p-4">
        <AppLogo url={logoUrl} />
        <div className="min-w-0 flex-1 basis-40 space-y-0.5">
          <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
            <h3 className="max-w-full font-semibold text-ink">{name}</h3>
            {badges}
          </div>
          {summary}
        </div>
        <div className="ml-auto flex items-center gap-2">
          {actions}
          <IconButton
            label={`Details of ${name}`}
            aria-expanded={isExpanded}
            icon={<ChevronDown className={cn('transition-transform', isExpanded && 'rotate-180')} />}
            onClick={onToggle}
          />
        </div>
      </div>
      {isExpanded && <div className="flex flex-col gap-4 border-line border-t p-4">{children}</div>}
    </article>
  )
}

/**
 * The min-w-0 lets it shrink inside a grid or flex row, where long addresses would otherwise push
 * it wider.
 */
export function AppDetail({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="min-w-0">
      <p className="mb-1 font-medium text-ink-soft text-xs">{label}</p>
      {children}
    </div>
  )
}

/**
 * Two addresses give two lines: they are joined by a line break, which whitespace-pre-line keeps.
 */
export function RedirectUris({ uris }: { uris: string[] }) {
  return (
    <AppDetail label="Redirect URIs">
      <p className="whitespace-pre-line break-all font-mono text-xs leading-5">{uris.join('\n')}</p>
    </AppDetail>
  )
}

/** The backend stores only https addresses. */
export function WebsiteLink({ url }: { url: string }) {
  return (
    <a
      href={url}
      target="_blank"
      rel="noreferrer"
      className="focus-ring w-fit break-all rounded-sm text-brand-600 hover:underline"
    >
      {url}
    </a>
  )
}
