import { Send } from 'lucide-react'
import { useEffect } from 'react'
import * as z from 'zod'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { messagingService } from '@/services/messaging/messaging-service'
import { TextareaField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'

interface MessageComposerProps {
  threadId: string
  prefill: string
  /** The order that the mail names and links to, in place of the conversation's first. */
  orderId: string | null | undefined
  /** Called with what is left unsent. */
  onDraft: (text: string, orderId: string | null | undefined) => void
  onTyping: (isTyping: boolean) => void
  /** Not sent after all, and the conversation isn't shown any more. */
  onUnsent: (text: string, orderId: string | null | undefined) => void
  onSent: (orderId: string | null | undefined) => Promise<void>
}

/** Puts a reply that failed back into the box that shows its conversation now, by thread. */
const boxes = new Map<string, (text: string, orderId: string | null | undefined) => void>()

const schema = z.object({ text: z.string() })

export function MessageComposer({
  threadId,
  prefill,
  orderId,
  onDraft,
  onTyping,
  onUnsent,
  onSent,
}: MessageComposerProps) {
  const { store, storeName } = useCurrentStore()
  const retry = useRetryKey()
  const send = useStoreMutation({
    mutationFn: (storeId, { text, orderId }: Pick<MessageComposerProps, 'orderId'> & { text: string }) =>
      messagingService.messages.sendMessage({
        id: retry.keyFor(text),
        thread_id: threadId,
        store_id: storeId,
        message_content: text,
        sender_type: 'store',
        sender_id: storeId,
        sender_name: storeName || 'Store Support',
        metadata: orderId ? { order_id: orderId } : null,
      }),
    onSuccess: (_, sent) => {
      retry.renew()
      return onSent(sent.orderId)
    },
    errorToast: { title: 'Error', description: 'Failed to send message. Please try again.' },
  })
  const form = useZodForm({
    schema,
    defaultValues: { text: prefill },
    onSubmit: async ({ text }): Promise<void> => {
      if (!text.trim()) return
      // Whoever comes back before the answer isn't to send it twice.
      form.setValue('text', '')
      onDraft('', orderId)
      onTyping(false)
      await send.mutateAsync({ text: text.trim(), orderId }).catch((error: unknown) => {
        const putBack = boxes.get(threadId) ?? onUnsent
        putBack(text, orderId)
        throw error
      })
    },
  })
  useEffect(() => {
    boxes.set(threadId, (text, orderId) => {
      const all = [text, form.getValues('text')].filter(Boolean).join('\n')
      form.setValue('text', all)
      onDraft(all, orderId)
    })
    return () => {
      boxes.delete(threadId)
    }
  })
  return (
    <Form
      form={form}
      className="flex-row flex-wrap items-end gap-2 border-line border-t p-3"
      onBlur={() => onTyping(false)}
    >
      <TextareaField
        form={form}
        name="text"
        label="Message"
        hideLabel
        rows={1}
        placeholder="Type your message..."
        className="min-w-0 flex-1"
        inputClassName="field-sizing-content max-h-32 min-h-0 resize-none"
        onValueChange={(text) => {
          // The lost message may have shown up in the thread, and the same words be typed as another one.
          retry.renew()
          onDraft(text, orderId)
          onTyping(text !== '')
        }}
        onFocus={({ currentTarget: box }) => {
          // Whoever taps on the words to begin with goes on after them. The browser puts the cursor where the finger was.
          if (prefill && box.value === prefill)
            requestAnimationFrame(() => box.setSelectionRange(prefill.length, prefill.length))
        }}
        onKeyDown={(event) => {
          // A phone's keyboard has no Shift+Enter, so there Enter begins a new line.
          const sends = !event.shiftKey && !matchMedia('(pointer: coarse)').matches
          if (event.key === 'Enter' && sends) void form.submit(event)
        }}
      />
      <Button
        type="submit"
        variant="primary"
        icon={<Send />}
        busy={form.isSubmitting}
        disabled={!form.watch('text').trim()}
      >
        Send
      </Button>
      <p className="w-full text-ink-faint text-xs">
        {store?.email
          ? 'Your customer gets this by email. The answer comes to your mailbox, not here.'
          : 'Your customer gets this by email. Your store has no email address yet, so an answer will not reach you.'}
      </p>
    </Form>
  )
}
