import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'

export interface ConfirmOptions {
  title: string
  message: ReactNode
  confirmLabel?: string
  cancelLabel?: string
  tone?: 'primary' | 'danger'
}

export interface ConfirmDialogProps {
  /** The question that is open; nothing is shown without one. */
  request: ConfirmOptions | null
  onSettle: (confirmed: boolean) => void
}

export function ConfirmDialog({ request, onSettle }: ConfirmDialogProps) {
  if (!request) return null
  const { title, message, confirmLabel = 'Confirm', cancelLabel = 'Cancel', tone = 'primary' } = request
  return (
    <Dialog
      role="alertdialog"
      size="sm"
      title={title}
      description={message}
      icon={
        <span
          className={cn(
            'grid size-9 shrink-0 place-items-center rounded-full [&_svg]:size-4',
            tone === 'danger' ? 'bg-danger-surface text-danger' : 'bg-brand-50 text-brand-600',
          )}
        >
          <TriangleAlert aria-hidden="true" />
        </span>
      }
      onClose={() => onSettle(false)}
      footer={
        <>
          <Button onClick={() => onSettle(false)}>{cancelLabel}</Button>
          <Button data-autofocus variant={tone} onClick={() => onSettle(true)}>
            {confirmLabel}
          </Button>
        </>
      }
    />
  )
}
