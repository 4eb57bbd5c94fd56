import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react'
import { type ReactNode, useCallback, useEffect, useRef } from 'react'
import { Toaster as Sonner, toast as sonner } from 'sonner'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { type ToastRequest, type ToastVariant, takeToasts, watchToasts, watchWithdrawal } from '@/ui/toast'

const ICON: Record<ToastVariant, ReactNode> = {
  default: null,
  info: <Info className="text-brand-600" />,
  success: <CircleCheck className="text-success" />,
  warning: <TriangleAlert className="text-warning" />,
  destructive: <CircleAlert className="text-danger" />,
}

/** Of a notice behind a newer one only an edge shows. */
const BEHIND =
  'group-data-[expanded=false]/toast:group-data-[front=false]/toast:h-(--front-toast-height) group-data-[expanded=false]/toast:group-data-[front=false]/toast:overflow-hidden group-data-[expanded=false]/toast:group-data-[front=false]/toast:*:opacity-0'

interface NoticeProps extends ToastRequest {
  id: string | number
}

function Notice({ id, title, description, variant = 'default', isPassing }: NoticeProps) {
  const notice = useRef<HTMLDivElement>(null)
  const timer = useRef(0)
  const cameFrom = useRef<EventTarget>(null)
  const urgent = variant === 'destructive' || variant === 'warning'
  // Time to read: a failure stays longer than a confirmation, a long text longer than a short one.
  const duration = (urgent ? 6000 : 3500) + 40 * (description?.length ?? 0)
  /** A mouse that moves on it is somebody's who reads it. One that only rests was there before. */
  const stay = useCallback(() => {
    clearTimeout(timer.current)
    timer.current = window.setTimeout(() => {
      const isInUse = document.hidden || notice.current?.contains(document.activeElement)
      if (isInUse) stay()
      else sonner.dismiss(id)
    }, duration)
  }, [id, duration])
  useEffect(() => {
    stay()
    return () => clearTimeout(timer.current)
  }, [stay])
  useEffect(() => {
    // It can't be pressed, so the keyboard has no business there.
    notice.current?.closest('li')?.removeAttribute('tabindex')
  }, [])
  useEffect(() => (isPassing ? watchWithdrawal(() => sonner.dismiss(id)) : undefined), [id, isPassing])
  return (
    <div
      ref={notice}
      role={urgent ? 'alert' : undefined}
      onPointerMove={stay}
      className={cn(
        'pointer-events-auto flex w-full items-start gap-3 rounded-lg bg-surface py-3 pr-2 pl-4 font-sans shadow-pop sm:w-90 [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0',
        BEHIND,
      )}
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
        // By mouse, the focus stays where it was. A dialog would take it back with the field's text selected.
        onMouseDown={(event) => event.preventDefault()}
        onFocus={(event) => {
          // The renderer would put the focus back also when Tab moves it on, and so never let go of it.
          event.stopPropagation()
          cameFrom.current = event.relatedTarget
        }}
        onClick={() => {
          sonner.dismiss(id)
          if (cameFrom.current instanceof HTMLElement) cameFrom.current.focus({ preventScroll: true })
        }}
      />
    </div>
  )
}

function show(request: ToastRequest) {
  sonner.custom((id) => <Notice id={id} {...request} />, {
    duration: Number.POSITIVE_INFINITY,
    className: 'group/toast',
  })
}

/** Under the bar of a page or the header of a drawer. On phones a dialog begins there: then at the top, above it. */
const TOP = 'print:hidden [--notice-top:4.25rem] max-sm:in-[:root:has([data-sheet])]:[--notice-top:0.5rem]'
const OFFSET = { top: 'calc(var(--notice-top) + var(--safe-top))' }

/** In one pile at the top, where people neither read nor press next. */
export function ToastArea() {
  useEffect(() => watchToasts(() => takeToasts().forEach(show)), [])
  return (
    <Sonner
      position="top-center"
      className={TOP}
      offset={OFFSET}
      mobileOffset={OFFSET}
      containerAriaLabel="Notices"
    />
  )
}
