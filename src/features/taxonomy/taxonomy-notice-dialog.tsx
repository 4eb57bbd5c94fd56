import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'

export interface TaxonomyNoticeDialogProps {
  open: boolean
  title: string
  message: ReactNode
  /** The caller closes the dialog when one of them is chosen. */
  actions: { label: string; variant?: 'primary' | 'danger' | 'secondary'; onClick: () => void }[]
  onClose: () => void
  tone?: 'warning' | 'info'
}

/** Says what else a change of a category or subcategory would touch, and asks how to go on. */
export function TaxonomyNoticeDialog({
  open,
  title,
  message,
  actions,
  onClose,
  tone = 'warning',
}: TaxonomyNoticeDialogProps) {
  if (!open) return null
  return (
    <Dialog
      role="alertdialog"
      size="sm"
      title={title}
      description={message}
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
      footer={actions.map(({ label, variant = 'secondary', onClick }, at) => (
        <Button key={label} variant={variant} data-autofocus={at === 0 || undefined} onClick={onClick}>
          {label}
        </Button>
      ))}
    />
  )
}
