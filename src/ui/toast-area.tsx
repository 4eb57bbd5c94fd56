import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { Toaster as Sonner, toast as sonner } from 'sonner'
import { IconButton } from '@/ui/icon-button'
import { type ToastRequest, type ToastVariant, takeToasts, watchToasts } from '@/ui/toast'
import { useMediaQuery } from '@/ui/use-media-query'

const ICON: Record<ToastVariant, ReactNode> = {
  default: null,
  info: <Info className="text-brand-600" />,
  success: <CircleCheck className="text-success" />,
  warning: <TriangleAlert className="text-warning" />,
  destructive: <CircleAlert className="text-danger" />,
}

function show({ title, description, variant = 'default' }: ToastRequest) {
  const urgent = variant === 'destructive' || variant === 'warning'
  // Time to read: a failure stays longer than a confirmation, a long text longer than a short one.
  const duration = (urgent ? 6000 : 3500) + 40 * (description?.length ?? 0)
  sonner.custom(
    (id) => (
      <div
        role={urgent ? 'alert' : undefined}
        className="pointer-events-auto flex w-full items-start gap-3 rounded-lg font-sans bg-surface py-3 pr-2 pl-4 shadow-pop sm:w-90 [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0"
      >
        {ICON[variant]}
        <div className="min-w-0 flex-1 break-words text-sm">
          <p className="font-medium text-ink">{title}</p>
          {description && <p className="mt-0.5 text-ink-soft">{description}</p>}
        </div>
        <IconButton
          label="Dismiss"
          icon={<X />}
          size="sm"
          className="-my-1"
          onClick={() => sonner.dismiss(id)}
        />
      </div>
    ),
    { duration },
  )
}

// Top on phones and bottom centre on wide screens: clear of the main buttons on both.
export function ToastArea() {
  const wide = useMediaQuery('(min-width: 768px)')
  useEffect(() => watchToasts(() => takeToasts().forEach(show)), [])
  return (
    <Sonner
      expand
      position={wide ? 'bottom-center' : 'top-center'}
      mobileOffset={{ top: 'calc(12px + var(--safe-top))' }}
      containerAriaLabel="Notices"
    />
  )
}
