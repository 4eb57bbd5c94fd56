/*
 * Asks for confirmation before a status change spreads to other rows. The dialog holds no state:
 * the caller shows it, words the question and both answers, and takes it away through onClose.
 */
import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'

/** A status change that waits for confirmation, and how many other rows it would change. */
export interface CascadePrompt {
  id: string
  name: string
  count: number
}

export interface TaxonomyNoticeDialogProps {
  title: string
  children: ReactNode
  cancelLabel: string
  confirmLabel: string
  onConfirm: () => void
  /** Called for either answer. */
  onClose: () => void
  /**
   * Warning, the default, also makes the confirm button a danger button. Info uses the brand
   * colours, with the same icon.
   */
  tone?: 'warning' | 'info'
}

export function Emphasis({ children }: { children: ReactNode }) {
  return <strong className="font-medium text-ink">{children}</strong>
}

/** Confirms a status change that cascades to other categories or subcategories. */
export function TaxonomyNoticeDialog({
  title,
  children,
  cancelLabel,
  confirmLabel,
  onConfirm,
  onClose,
  tone = 'warning',
}: TaxonomyNoticeDialogProps) {
  // Closes first, then acts. By the time onConfirm runs, the caller has already been told to drop
  // the dialog, so onConfirm should hold what it needs, such as the id, instead of reading it from
  // state that onClose clears.
  const confirm = () => {
    onClose()
    onConfirm()
  }
  return (
    <Dialog
      role="alertdialog"
      size="sm"
      title={title}
      description={children}
      onClose={onClose}
      icon={
        <span
          className={cn(
            'grid size-9 shrink-0 place-items-center rounded-full [&_svg]:size-4',
            tone === 'warning' ? 'bg-warning-surface text-warning-ink' : 'bg-brand-50 text-brand-600',
          )}
        >
          <TriangleAlert aria-hidden="true" />
        </span>
      }
      footer={
        <>
          <Button data-autofocus onClick={onClose}>
            {cancelLabel}
          </Button>
          <Button variant={tone === 'warning' ? 'danger' : 'primary'} onClick={confirm}>
            {confirmLabel}
          </Button>
        </>
      }
    />
  )
}
