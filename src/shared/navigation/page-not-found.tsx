/*
 * Renders the body for an unknown address: a 404 mark, a short explanation and two ways on. One
 * button steps back through the history, the other opens the path that the caller passes as
 * `home`. The line that points to the help center depends on the branding and is left out for an
 * agency.
 */
import { ArrowLeft, House, SearchX } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useBranding } from '@/foundation/deployment/use-branding'
import { Button } from '@/ui/button'

export interface PageNotFoundProps {
  /** Where the way on leads, and what it is called. */
  home: string
  /**
   * Left out, the button reads "Go to Dashboard", so a caller whose `home` is some other page
   * should pass a label that fits it.
   */
  homeLabel?: string
}

/** For an address that no page has, within the frame around it. */
export function PageNotFound({ home, homeLabel = 'Go to Dashboard' }: PageNotFoundProps) {
  // Serves both buttons: `navigate(-1)` goes one entry back, while `navigate(home)` adds an entry,
  // so the browser's Back then returns here.
  const navigate = useNavigate()
  const { isAgency } = useBranding()
  return (
    <div className="mx-auto flex w-full max-w-md flex-col items-center px-4 py-10 text-center">
      <span className="relative mb-6 grid size-24 place-items-center rounded-full bg-ink/5 text-ink-faint">
        <SearchX aria-hidden="true" className="size-10 stroke-[1.5]" />
        <span className="absolute -top-1 -right-1 grid size-10 place-items-center rounded-full bg-brand-600 font-semibold text-white text-xs tabular-nums">
          404
        </span>
      </span>
      <h1 className="font-semibold text-2xl text-ink tracking-tight">Page Not Found</h1>
      <p className="mt-2 text-pretty text-[0.9375rem] text-ink-soft leading-6">
        The page you're looking for doesn't exist or has been moved.
      </p>
      <div className="mt-7 flex flex-wrap justify-center gap-3">
        <Button size="lg" icon={<ArrowLeft />} onClick={() => navigate(-1)}>
          Go Back
        </Button>
        <Button size="lg" variant="primary" icon={<House />} onClick={() => navigate(home)}>
          {homeLabel}
        </Button>
      </div>
      {/* The platform's site isn't served on an agency's addresses. */}
      {!isAgency && (
        <p className="mt-10 w-full border-line border-t pt-6 text-ink-soft text-sm">
          Need help? Contact support or check our{' '}
          <a href="/contact" className="focus-ring rounded-sm font-medium text-brand-600 hover:underline">
            help center
          </a>
        </p>
      )}
    </div>
  )
}
