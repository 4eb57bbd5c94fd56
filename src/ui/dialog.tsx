import { X } from 'lucide-react'
import { Dialog as Radix } from 'radix-ui'
import { type FormEvent, type ReactNode, type Ref, useEffect, useRef, useState } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { RowTitleId } from '@/ui/row-title'
import { useLeaveGuard } from '@/ui/use-leave-guard'
import { useNeedsTabStop } from '@/ui/use-needs-tab-stop'

const WIDTH = {
  sm: 'sm:max-w-md',
  md: 'sm:max-w-xl',
  lg: 'sm:max-w-3xl',
  xl: 'sm:max-w-6xl',
  full: 'h-dvh max-h-none rounded-none pt-[var(--safe-top)] sm:h-dvh sm:max-h-none sm:w-full sm:rounded-none',
}

const OVERLAY = 'fixed inset-0 z-50 bg-ink/40 motion-safe:animate-appear print:hidden'

const FIELD = ['input:not([hidden], [type=hidden], [type=file])', 'textarea', 'select', '[role=combobox]']
  .map((field) => `${field}:not(:disabled)`)
  .join()

/** People open a dialog to fill it in: the focus goes to what is marked for it, else to the first field. */
function placeFocus(event: Event) {
  if (!(event.target instanceof HTMLElement)) return
  const marked = event.target.querySelector<HTMLElement>('[data-autofocus]')
  // On a phone the focus would call up the keyboard, over half of the dialog.
  const field = matchMedia('(pointer: coarse)').matches
    ? null
    : event.target.querySelector<HTMLElement>(FIELD)
  const first = marked ?? field
  if (!first) return
  event.preventDefault()
  first.focus()
  // Whoever types a number means it in place of the one that stands there: a 4 after "4" would be 44.
  if (first instanceof HTMLInputElement && /^(numeric|decimal)$/.test(first.inputMode)) first.select()
}

/** Where the focus was before a dialog that closes just now: the one that takes its place leads back there too. */
let replacedOpener: HTMLElement | null = null

/** What the focus goes back to: a menu or popover that opened the dialog is gone by then, its button is not. */
function findOpener(): HTMLElement | null {
  const active = document.activeElement
  if (active === document.body && replacedOpener) return replacedOpener
  const layer = active?.closest('[role=menu][id], [data-radix-popper-content-wrapper] > [id]')
  const button = layer && document.querySelector(`[aria-controls="${CSS.escape(layer.id)}"]`)
  const opener = button ?? active
  return opener instanceof HTMLElement ? opener : null
}

export interface DialogProps {
  /** Leave it out where the dialog is rendered only while it is wanted. */
  open?: boolean
  /** The cross, Escape or a click beside the dialog. */
  onClose: () => void
  title: ReactNode
  description?: ReactNode
  icon?: ReactNode
  children?: ReactNode
  /** Buttons, the primary one last. They stay visible while the body scrolls. */
  footer?: ReactNode
  /** Makes the dialog a form, so that Enter and a button of type submit both send it. */
  onSubmit?: (event: FormEvent) => void
  size?: keyof typeof WIDTH
  /** 'end' is a drawer at the window's end edge. */
  placement?: 'center' | 'end'
  /** Unsaved or running work: a slip beside the dialog no longer closes it, and Back asks first. The cross and Escape work. */
  guarded?: boolean
  /** For long forms, where Escape belongs to the fields: it doesn't close the dialog. */
  ignoresEscape?: boolean
  /** 'alertdialog' for a question that the work waits for. */
  role?: 'dialog' | 'alertdialog'
  closeLabel?: string
  className?: string
  bodyClassName?: string
  ref?: Ref<HTMLDivElement>
}

/** Parts of a dialog that its form knows nothing of, such as a store's own fields, say themselves that they are edited. */
export const hasUnsavedPart = (layer: HTMLElement | null) =>
  Boolean(layer?.querySelector('[data-unsaved=true]'))

/** A modal layer. On phones it sits at the bottom edge, where the thumb is. */
export function Dialog(props: DialogProps) {
  return (
    // Its buttons aren't those of the row that opened it.
    <RowTitleId value={undefined}>
      <Layer {...props} />
    </RowTitleId>
  )
}

function Layer({
  open = true,
  onClose,
  title,
  description,
  icon,
  children,
  footer,
  onSubmit,
  size = 'md',
  placement = 'center',
  guarded = false,
  ignoresEscape = false,
  role = 'dialog',
  closeLabel = 'Close',
  className,
  bodyClassName,
  ref,
}: DialogProps) {
  useLeaveGuard(open && guarded)
  // Looked up before anything is rendered too: a field with `autoFocus` has the focus before the dialog places it.
  const [firstOpener] = useState(findOpener)
  const opener = useRef(firstOpener)
  const openedAt = useRef(0)
  const [body, setBody] = useState<HTMLElement | null>(null)
  const needsTabStop = useNeedsTabStop(body)
  useEffect(() => {
    if (!open) return
    openedAt.current = performance.now()
    return () => {
      replacedOpener = opener.current
      setTimeout(() => {
        replacedOpener = null
      })
    }
  }, [open])
  const content = (
    <>
      {children !== undefined && (
        <div
          ref={setBody}
          tabIndex={needsTabStop ? 0 : undefined}
          className={cn('focus-ring-inside min-h-0 flex-1 overflow-y-auto px-5 pt-0.5 pb-5', bodyClassName)}
        >
          {children}
        </div>
      )}
      {footer && (
        <div
          className={cn(
            'flex flex-wrap items-center justify-end gap-2 px-5 pt-3 pb-[calc(0.75rem+var(--safe-bottom))] print:hidden',
            children !== undefined && 'border-line-soft border-t',
          )}
        >
          {footer}
        </div>
      )}
    </>
  )
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // A form in a dialog that another form opened would send that one too: React passes events on to it.
    event.stopPropagation()
    onSubmit?.(event)
  }
  return (
    <Radix.Root open={open} onOpenChange={(next) => !next && onClose()}>
      <Radix.Portal>
        {/* Pressed without the default, so that the focus stays in the dialog. */}
        <Radix.Overlay className={OVERLAY} onMouseDown={(event) => event.preventDefault()} />
        <Radix.Content
          ref={ref}
          {...(description ? {} : { 'aria-describedby': undefined })}
          role={role}
          data-sheet={placement === 'center' && size !== 'full' ? '' : undefined}
          onOpenAutoFocus={(event) => {
            opener.current = findOpener()
            placeFocus(event)
          }}
          onCloseAutoFocus={(event) => {
            event.preventDefault()
            opener.current?.focus()
          }}
          onEscapeKeyDown={(event) => ignoresEscape && event.preventDefault()}
          onPointerDownOutside={(event) => {
            const onNotice = event.target instanceof Element && event.target.closest('[data-sonner-toaster]')
            // The second press of a double click was meant for what opened it.
            const isStillOpening = event.detail.originalEvent.timeStamp - openedAt.current < 400
            if (guarded || hasUnsavedPart(body) || onNotice || isStillOpening) event.preventDefault()
          }}
          className={cn(
            // Printed whole, and without the page behind it.
            'fixed z-50 flex flex-col bg-surface shadow-pop outline-none print:static print:block print:h-auto print:max-h-none print:shadow-none',
            placement === 'center'
              ? 'inset-x-0 bottom-0 mx-auto max-h-[92dvh] rounded-t-xl motion-safe:animate-rise sm:inset-y-0 sm:my-auto sm:h-fit sm:max-h-[86dvh] sm:w-[calc(100%-2rem)] sm:rounded-xl'
              : 'inset-y-0 right-0 w-full pt-[var(--safe-top)] motion-safe:animate-slide',
            WIDTH[size],
            className,
          )}
        >
          <header className="flex items-start gap-3 px-5 pt-4 pb-4">
            {icon}
            <div className="wrap-anywhere max-h-[60dvh] min-w-0 flex-1 overflow-y-auto pt-1">
              <Radix.Title className="text-pretty font-semibold text-base text-ink">{title}</Radix.Title>
              {description && (
                <Radix.Description asChild>
                  <div className="mt-1 text-pretty text-ink-soft text-sm">{description}</div>
                </Radix.Description>
              )}
            </div>
            <Radix.Close asChild>
              <IconButton
                label={closeLabel}
                icon={<X />}
                size="sm"
                className="-mr-1.5 pointer-coarse:-my-1.5 pointer-coarse:-mr-3"
              />
            </Radix.Close>
          </header>
          {onSubmit ? (
            <form onSubmit={submit} noValidate className="flex min-h-0 flex-1 flex-col">
              {content}
            </form>
          ) : (
            content
          )}
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  )
}
