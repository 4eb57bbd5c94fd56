import { ArrowLeft, House, SearchX } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { isAppOnlyHost } from './surface'

export default function NotFoundPage() {
  const navigate = useNavigate()
  const { user, isLoading } = useAuth()
  // They see it within the public site.
  const isVisitor = !user && !isLoading && !isAppOnlyHost()
  const Frame = isVisitor ? 'div' : 'main'
  return (
    <Frame
      className={cn(
        'grid place-items-center bg-canvas px-4 py-10 text-center',
        isVisitor ? 'min-h-[70dvh]' : 'min-h-dvh',
      )}
    >
      <div className="flex w-full max-w-md flex-col items-center">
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
          <Button
            size="lg"
            variant="primary"
            icon={<House />}
            onClick={() => navigate(isVisitor ? '/' : '/dashboard')}
          >
            {isVisitor ? 'Go to the Home Page' : 'Go to Dashboard'}
          </Button>
        </div>
        <p className="mt-10 w-full border-line border-t pt-6 text-ink-soft text-sm">
          Need help? Contact support or check our{' '}
          <a href="/contact" className="focus-ring rounded-sm font-medium text-brand-600 hover:underline">
            help center
          </a>
        </p>
      </div>
    </Frame>
  )
}
