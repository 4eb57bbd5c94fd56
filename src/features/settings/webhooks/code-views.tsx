import { Notice } from '@/ui/notice'
import { formatResponseBody, isSignatureMismatchResponse } from './response-body'

export function EventChip({ type }: { type: string }) {
  return <code className="rounded-sm bg-line-soft px-1.5 py-0.5 font-mono text-ink text-xs">{type}</code>
}

export function CodeBlock({ children }: { children: string }) {
  return (
    <pre
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a box that scrolls has to be reachable by keyboard
      tabIndex={0}
      className="max-h-56 overflow-auto rounded-md border border-line bg-canvas p-3 font-mono text-ink text-xs"
    >
      {children}
    </pre>
  )
}

/** What the receiver answered, with a warning if it took the delivery but not its signature. */
export function ReceiverResponse({ success, body }: { success: boolean; body?: string | null }) {
  return (
    <>
      {success && isSignatureMismatchResponse(body) && (
        <Notice tone="warning">
          Delivered, but your endpoint reported a signature mismatch — verify the signature over the RAW
          request body using your signing secret.
        </Notice>
      )}
      {body && <CodeBlock>{formatResponseBody(body)}</CodeBlock>}
    </>
  )
}
