/*
 * Shared pieces for the customer panels: a heading with room for an action at its right, and a
 * dialog whose only footer button closes it.
 */
import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { Dialog, type DialogProps } from '@/ui/dialog'

export function PanelHeading({
  title,
  description,
  action,
}: {
  title: string
  description: string
  action?: ReactNode
}) {
  return (
    <div className="flex items-start justify-between gap-4">
      <div>
        <h2 className="font-semibold text-base text-ink">{title}</h2>
        <p className="text-ink-soft text-sm">{description}</p>
      </div>
      {action}
    </div>
  )
}

/** A dialog that is only read. */
export function InfoDialog(props: Omit<DialogProps, 'footer'>) {
  // A caller's `bodyClassName` replaces the default, as the props are spread after it; the footer
  // comes last and stays fixed.
  return (
    <Dialog
      bodyClassName="flex flex-col gap-4 text-sm"
      {...props}
      footer={<Button onClick={props.onClose}>Close</Button>}
    />
  )
}
