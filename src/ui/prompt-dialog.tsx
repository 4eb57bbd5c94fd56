/*
 * Asks for one text in a dialog and hands the answer to its owner. `request` alone decides whether
 * the dialog is open: settling doesn't close it, so the owner must then set `request` to null or
 * to the next question. The typed text lives here and starts afresh with each request.
 */
import { type ReactNode, useState } from 'react'
import { Button } from '@/ui/button'
import { DraftDialog } from '@/ui/draft-dialog'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { Textarea } from '@/ui/textarea'

export interface PromptOptions {
  title: string
  message?: ReactNode
  label?: string
  placeholder?: string
  defaultValue?: string
  /** Refuses blank text. */
  required?: boolean
  multiline?: boolean
  confirmLabel?: string
  cancelLabel?: string
}

export interface PromptDialogProps {
  /** The question that is open; nothing is shown without one. */
  request: PromptOptions | null
  /** Gets the text exactly as typed, or null when the person backs out. */
  onSettle: (text: string | null) => void
}

export function PromptDialog({ request, onSettle }: PromptDialogProps) {
  const [text, setText] = useState('')
  const [shownPrompt, setShownPrompt] = useState<PromptOptions | null>(null)
  // Done while rendering, not in an effect, so a new question never appears with the last one's
  // text. Requests are compared by identity: an owner that builds an equal object anew on each of
  // its renders would wipe what is being typed.
  if (request !== shownPrompt) {
    setShownPrompt(request)
    setText(request?.defaultValue ?? '')
  }
  if (!request) return null
  const { title, message, label, placeholder, required = false, multiline = false } = request
  const { confirmLabel = 'Submit', cancelLabel = 'Cancel' } = request
  // Disabling the button isn't enough, as a form can be submitted without it, so `onSubmit` checks
  // this too. Only the check trims; the answer keeps its blanks.
  const isRefused = required && text.trim() === ''
  const field = { value: text, onValueChange: setText, placeholder, 'data-autofocus': true }
  return (
    <DraftDialog
      size="sm"
      unsaved={text !== (request.defaultValue ?? '')}
      title={title}
      description={message}
      onClose={() => onSettle(null)}
      onSubmit={() => !isRefused && onSettle(text)}
      footer={
        <>
          <Button onClick={() => onSettle(null)}>{cancelLabel}</Button>
          <Button type="submit" variant="primary" disabled={isRefused}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      <Field label={label ?? title} hideLabel={!label} required={required}>
        {multiline ? (
          <Textarea rows={4} {...field} />
        ) : (
          // A key that is held since it opened the dialog would send it unread.
          <Input
            {...field}
            onKeyDown={(event) => event.key === 'Enter' && event.repeat && event.preventDefault()}
          />
        )}
      </Field>
    </DraftDialog>
  )
}
