import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'

interface Question {
  title: string
  /** What happens. */
  message?: ReactNode
  confirmLabel?: string
  cancelLabel?: string
}

interface Step extends Question {
  tone?: 'primary'
}

/** Something is deleted, ended or lost. */
interface Loss extends Question {
  tone: 'danger'
  /** How to get it back, in a sentence. With null the dialog says that nobody can. */
  undo: string | null
}

export type ConfirmOptions = Step | Loss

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
      description={
        request.tone === 'danger' ? (
          <>
            {message} {request.undo ?? 'This cannot be undone.'}
          </>
        ) : (
          message
        )
      }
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
          <Button
            data-autofocus
            data-deliberate
            variant={tone}
            // A key that is held since it opened the question would answer it unread.
            onKeyDown={(event) => event.repeat && event.preventDefault()}
            onClick={() => onSettle(true)}
          >
            {confirmLabel}
          </Button>
        </>
      }
    />
  )
}
