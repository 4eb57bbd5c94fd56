/*
 * Shows the messages of one conversation, with the store's own on the right, where they can be
 * edited or deleted. MessageList keeps the id of the message being edited and puts MessageEditor
 * in the place of its bubble. Saving and deleting go through the messaging service and then call
 * `onChanged`, and the new state comes back through the `messages` prop, as no copy is kept here.
 * Presence adds the typing dots and the "Seen" mark.
 */
import { Check, CheckCheck, Pencil, Trash2 } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import * as z from 'zod'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { messagingService } from '@/services/messaging/messaging-service'
import type { ThreadSummary } from '@/services/messaging/thread-summary'
import { TextareaField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import type { ThreadPresence } from './use-thread-presence'

/**
 * Taken from the thread's own type, so the two can't drift apart.
 */
type Message = ThreadSummary['messages'][number]

/**
 * Trimming comes before the length check, so a text of spaces is refused and '  Hi ' is saved as
 * 'Hi'.
 */
const schema = z.object({ text: z.string().trim().min(1) })

/**
 * A status that isn't listed finds undefined, which React renders as nothing.
 */
const STATUS_MARKS: Record<string, ReactNode> = {
  sent: <Check role="img" aria-label="Sent" className="size-3.5" />,
  delivered: <CheckCheck role="img" aria-label="Delivered" className="size-3.5" />,
  read: <CheckCheck role="img" aria-label="Read" className="size-3.5 text-brand-600" />,
}

/**
 * Starts from the stored text and keeps changes in its own form, so Cancel needs only to close it.
 */
function MessageEditor({
  message,
  onSaved,
  onClose,
}: {
  message: Message
  onSaved: () => Promise<void>
  onClose: () => void
}) {
  // The message id comes from the prop, so the form has to hand over nothing but the text.
  const edit = useStoreMutation({
    mutationFn: (_, { text }: { text: string }) => messagingService.messages.editMessage(message.id, text),
    // Closes after the refresh has finished. Closing earlier would show the old text in the bubble
    // for a moment, and if the refresh fails the editor stays open.
    onSuccess: () => onSaved().then(onClose),
    successToast: 'Message updated',
    errorToast: { title: 'Failed to edit message' },
  })
  // Passing mutateAsync gives the form a promise to wait for, where mutate would return at once.
  const form = useZodForm({ schema, defaultValues: { text: message.content }, onSubmit: edit.mutateAsync })
  return (
    <Form
      form={form}
      className="w-full max-w-md gap-2"
      // The browser brings only the text into view, and of the latest message Save stays below.
      onFocus={(event) => event.currentTarget.scrollIntoView({ block: 'nearest' })}
    >
      <TextareaField
        form={form}
        name="text"
        label="Edit message"
        hideLabel
        autoFocus
        hint="Your customer got the old text by email and isn’t sent this one. To correct it for them, write a new message."
      />
      <div className="flex justify-end gap-2">
        <Button size="sm" onClick={onClose}>
          Cancel
        </Button>
        <Button
          size="sm"
          type="submit"
          variant="primary"
          busy={form.isSubmitting}
          disabled={!form.watch('text').trim()}
        >
          Save
        </Button>
      </div>
    </Form>
  )
}

interface MessageListProps {
  messages: Message[]
  presence: ThreadPresence
  /**
   * Must settle only when the thread has been refreshed, because the editor waits for it before it
   * closes.
   */
  onChanged: () => Promise<void>
}

export function MessageList({ messages, presence, onChanged }: MessageListProps) {
  const timeZone = useStoreTimezone()
  // Holds one id, so pressing Edit on a second message closes the first editor and drops its
  // unsaved text.
  const [editingId, setEditingId] = useState<string | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  // The refresh is returned to the mutation as its onSuccess, and the row goes once the new
  // messages arrive. Nothing is removed ahead of the answer.
  const remove = useStoreMutation({
    mutationFn: (_, id: string) => messagingService.messages.deleteMessage(id),
    onSuccess: onChanged,
    successToast: 'Message deleted',
    errorToast: { title: 'Failed to delete message' },
  })
  // Waits for the dialog and does nothing if the user declines. The dialog itself is rendered at
  // the end of the log, and without it there the question could not be seen.
  async function askToDelete(id: string) {
    const isConfirmed = await confirm({
      title: 'Delete message',
      message: 'It disappears from this conversation. Your customer keeps the email with it.',
      confirmLabel: 'Delete',
      tone: 'danger',
      undo: null,
    })
    if (isConfirmed) remove.mutate(id)
  }

  // Deleted messages may still be in the prop. Leaving them out here also keeps "Seen" off a
  // message that is no longer shown, and lets the empty state appear when all are deleted.
  const shownMessages = messages.filter(({ isDeleted }) => !isDeleted)
  // The newest shown message from the store, if the customer has a read time. Otherwise it is null
  // or undefined, which equals no message, so "Seen" appears nowhere. The comparison below is by
  // identity, so it must come from the same array that is rendered.
  const lastRead = presence.customerReadAt && shownMessages.findLast(({ isFromUser }) => !isFromUser)
  const log = useRef<HTMLDivElement>(null)
  // Scrolls to the end on opening and when the number of messages changes. It depends on the
  // length and not the array, so an edit or a new status, which also bring a new array, don't pull
  // the reader away from older messages. The count includes deleted ones, so marking one as
  // deleted doesn't scroll either.
  useEffect(() => {
    if (messages.length > 0) log.current?.scrollTo({ top: log.current.scrollHeight, behavior: 'smooth' })
  }, [messages.length])

  return (
    <div
      ref={log}
      role="log"
      aria-label="Messages"
      className="relative flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto bg-canvas p-4 text-sm"
    >
      {shownMessages.length === 0 && (
        <EmptyState
          className="m-auto"
          title="No messages yet"
          description="Start the conversation by sending a message below."
        />
      )}
      {shownMessages.map((message) => (
        <div
          key={message.id}
          className={cn('group flex flex-col gap-1', message.isFromUser ? 'items-start' : 'items-end')}
        >
          {message.id === editingId ? (
            <MessageEditor message={message} onSaved={onChanged} onClose={() => setEditingId(null)} />
          ) : (
            <div className="flex max-w-[90%] items-center gap-1">
              {!message.isFromUser && (
                <span className="flex opacity-0 pointer-coarse:opacity-100 focus-within:opacity-100 group-hover:opacity-100">
                  <IconButton
                    size="sm"
                    label="Edit message"
                    icon={<Pencil />}
                    onClick={() => setEditingId(message.id)}
                  />
                  <IconButton
                    size="sm"
                    label="Delete message"
                    icon={<Trash2 />}
                    onClick={() => askToDelete(message.id)}
                  />
                </span>
              )}
              <p
                className={cn(
                  'min-w-0 whitespace-pre-wrap break-words rounded-xl px-3 py-2',
                  message.isFromUser ? 'border border-line bg-surface text-ink' : 'bg-brand-600 text-white',
                )}
              >
                {message.content}
              </p>
            </div>
          )}
          <p className="flex items-center gap-1.5 text-ink-faint text-xs">
            {formatStoreDateTime(message.timestamp, timeZone)}
            {message.isEdited && <span>(edited)</span>}
            {!message.isFromUser && STATUS_MARKS[message.status]}
            {message === lastRead && <span>Seen</span>}
          </p>
        </div>
      ))}
      {presence.customerTyping && (
        <p className="flex w-fit gap-1 rounded-xl border border-line bg-surface p-3">
          <span className="sr-only">Customer is typing…</span>
          {[0, 150, 300].map((delay) => (
            <span
              key={delay}
              className="size-1.5 animate-bounce rounded-full bg-ink-faint"
              style={{ animationDelay: `${delay}ms` }}
            />
          ))}
        </p>
      )}
      {dialog}
    </div>
  )
}
