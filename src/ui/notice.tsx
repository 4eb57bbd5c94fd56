import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'

const TONE = {
  info: { icon: <Info />, look: 'border-brand-100 bg-info-surface [&>svg]:text-brand-600' },
  success: { icon: <CircleCheck />, look: 'border-success-line bg-success-surface [&>svg]:text-success-ink' },
  warning: {
    icon: <TriangleAlert />,
    look: 'border-warning-line bg-warning-surface [&>svg]:text-warning-ink',
  },
  danger: { icon: <CircleAlert />, look: 'border-danger-line bg-danger-surface [&>svg]:text-danger' },
}

export interface NoticeProps {
  tone?: keyof typeof TONE
  title?: ReactNode
  children?: ReactNode
  /** A small button or link that resolves the notice. */
  action?: ReactNode
  onDismiss?: () => void
  className?: string
}

/** A message that stays in the page, beside what it is about; `toast` is for what passes. */
export function Notice({ tone = 'info', title, children, action, onDismiss, className }: NoticeProps) {
  const { icon, look } = TONE[tone]
  return (
    <div
      role={tone === 'danger' ? 'alert' : undefined}
      className={cn(
        'flex items-start gap-2.5 rounded-lg border px-3.5 py-2.5 text-sm [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0',
        look,
        className,
      )}
    >
      {icon}
      {/* In a narrow place the button goes below the text, instead of leaving it a column of single words. */}
      <div className="flex min-w-0 flex-1 flex-wrap items-start gap-2.5">
        <div className="min-w-0 flex-1 basis-52">
          {title && <p className="font-medium text-ink">{title}</p>}
          {children && <div className="text-ink-soft">{children}</div>}
        </div>
        {action}
      </div>
      {onDismiss && (
        <IconButton label="Dismiss" icon={<X />} size="sm" className="-my-1 -mr-2" onClick={onDismiss} />
      )}
    </div>
  )
}
