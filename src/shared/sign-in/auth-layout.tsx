import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { BrandLogo } from '@/foundation/brand-logo'
import { PRODUCT_NAME } from '@/foundation/branding'
import { useBranding, usePlatformDisplayName } from '@/foundation/use-branding'
import { useDocumentTitle } from '@/foundation/use-document-title'
import { cn } from '@/ui/cn'

export interface AuthLayoutProps {
  children: ReactNode
  /** A small line above the title that names the place or occasion. */
  eyebrow?: string
  title: ReactNode
  subtitle?: ReactNode
  /** Links to the neighbouring pages, below the card. */
  footer?: ReactNode
  /** The widest that the card gets, in pixels. */
  width?: number
  /** Where it names the product, an agency's host puts its own name. */
  documentTitle?: string
}

/** The page around every form that someone meets before they are inside. */
export function AuthLayout({
  children,
  eyebrow,
  title,
  subtitle,
  footer,
  width = 460,
  documentTitle = '',
}: AuthLayoutProps) {
  const name = usePlatformDisplayName()
  const { ready } = useBranding()
  useDocumentTitle(documentTitle.replaceAll(PRODUCT_NAME, name))
  return (
    // The card keeps its place from the top, so that a message inside it moves nothing above.
    <div className="relative isolate flex min-h-dvh flex-col items-center px-4 pt-[calc(max(1.5rem,26dvh-7rem)+var(--safe-top))] pb-[calc(2rem+var(--safe-bottom))]">
      <div
        aria-hidden="true"
        className="pointer-events-none absolute inset-x-0 top-0 -z-10 h-[30rem] max-h-full bg-[radial-gradient(44rem_22rem_at_50%_-4rem,rgb(var(--brand-500)/0.13),transparent)]"
      />
      <main className="w-full" style={{ maxWidth: width }}>
        <Link to="/" aria-label={`${name} home`} className="focus-ring mx-auto mb-7 block w-fit rounded-lg">
          <BrandLogo
            variant="combined"
            alt=""
            className={cn('h-10 w-auto max-w-56 object-contain', !ready && 'invisible')}
          />
        </Link>
        <section className="rounded-[calc(var(--mv-radius)*2)] border border-line-soft bg-surface p-6 shadow-[0_1px_2px_rgb(11_14_20/0.04),0_12px_32px_-12px_rgb(11_14_20/0.1)] sm:p-9">
          <header className="mb-7">
            {eyebrow && (
              <p className="mb-2 font-medium text-brand-600 text-xs uppercase tracking-wider">{eyebrow}</p>
            )}
            <h1 className="text-balance font-semibold text-2xl text-ink tracking-tight">{title}</h1>
            {subtitle && (
              <p className="mt-1.5 text-pretty text-[0.9375rem] text-ink-soft leading-6">{subtitle}</p>
            )}
          </header>
          {children}
        </section>
        {footer && <p className="mt-6 text-center text-ink-faint text-sm">{footer}</p>}
      </main>
    </div>
  )
}
