/*
 * Draws the conversation as a scrolling log: a welcome while it is empty, otherwise a bubble for
 * each message, with the progress of a pending answer last. Starter questions go to the same
 * `onAsk` as the rest of the chat uses. A user's text is shown as written, while an answer is
 * rendered as markdown with its charts and banners below.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { AssistantAvatar } from '@/shared/avatars/assistant-avatar'
import { cn } from '@/ui/cn'
import { AssistantBannerPreviews } from './answer/assistant-banner-previews'
import { AssistantChartCard } from './answer/assistant-chart-card'
import { AssistantMarkdown } from './answer/assistant-markdown'
import type { AssistantMessage } from './ask-service'

/**
 * Sent word for word when clicked. The texts also serve as React keys, so no two may be the same.
 */
const ASSISTANT_STARTER_QUESTIONS = [
  'How are sales and online orders going this past month?',
  'Which products are selling best, and which have stopped selling?',
  'What could you keep running automatically for my store?',
  'How do returns work, and how do I enable them?',
]

/**
 * A flex item does not shrink below its content by default; `min-w-0` and `break-words` together
 * let a very long word wrap inside the bubble.
 */
const BUBBLE = 'min-w-0 break-words rounded-xl px-3 py-2'

/**
 * The starter buttons rise one after another, after 0, 60, 120 and 180 ms. The backwards fill
 * holds each in its first frame until its turn, so none shows early and then jumps.
 */
function Welcome({ name, onAsk }: { name: string; onAsk: (question: string) => void }) {
  return (
    <div className="mx-auto my-auto flex max-w-md flex-col items-center gap-2 text-center">
      <AssistantAvatar variant="color" className="size-12" />
      <p className="font-semibold text-base">{`Hi, I'm ${name}.`}</p>
      <p className="mb-2 text-pretty text-ink-soft">
        Ask me what's happening in your store, what to do about it, or how something works — and I can keep
        the routine parts running for you.
      </p>
      {ASSISTANT_STARTER_QUESTIONS.map((question, index) => (
        <button
          key={question}
          type="button"
          onClick={() => onAsk(question)}
          style={{ animationDelay: `${index * 60}ms`, animationFillMode: 'backwards' }}
          className="focus-ring tap w-full rounded-lg border border-line px-3 py-2 text-left hover:border-brand-300 hover:bg-brand-50 motion-safe:animate-rise"
        >
          {question}
        </button>
      ))}
    </div>
  )
}

/**
 * Shared by answers, failures and the progress display, so the avatar stays in place when one
 * gives way to another.
 */
function AssistantBubble({ className, children }: { className?: string; children: ReactNode }) {
  return (
    <div className="flex items-start gap-2">
      <AssistantAvatar variant="color" className="size-7 shrink-0" />
      <div className={cn(BUBBLE, 'flex flex-col gap-2 bg-canvas', className)}>{children}</div>
    </div>
  )
}

function Message({ message, roomy }: { message: AssistantMessage; roomy: boolean }) {
  const { role, content, error, charts, banners } = message
  // Any role other than `user` is drawn as the assistant. The line breaks of a question are kept
  // by `whitespace-pre-wrap`.
  if (role === 'user') {
    return (
      <p
        className={cn(BUBBLE, 'max-w-[min(85%,34rem)] self-end whitespace-pre-wrap bg-brand-600 text-white')}
      >
        {content}
      </p>
    )
  }
  // With a chart the bubble takes the rest of the row; otherwise it is as wide as its text, up to
  // 85% or 44rem, whichever is less.
  const width = charts?.length ? 'flex-1' : 'max-w-[min(85%,44rem)]'
  // Failure texts are shown plain, without markdown, charts or banners.
  if (error)
    return (
      <AssistantBubble className={cn(width, 'bg-danger-surface text-danger-ink')}>{content}</AssistantBubble>
    )
  return (
    <AssistantBubble className={width}>
      <AssistantMarkdown content={content} />
      {charts?.map((chart) => (
        <AssistantChartCard key={chart.id} chart={chart} roomy={roomy} />
      ))}
      <AssistantBannerPreviews banners={banners} />
    </AssistantBubble>
  )
}

interface ChatMessagesProps {
  assistantName: string
  messages: AssistantMessage[]
  /** Shown as the last bubble while an answer is pending. */
  progress: ReactNode
  /**
   * Reaches only the chart cards; the bubbles keep their widths.
   */
  roomy: boolean
  onAsk: (question: string) => void
}

export function ChatMessages({ assistantName, messages, progress, roomy, onAsk }: ChatMessagesProps) {
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Effects run once the new bubbles are in the DOM, so `scrollHeight` includes them. An empty
    // chat is left alone, which keeps the welcome at its top.
    if (messages.length) list.current?.scrollTo({ top: list.current.scrollHeight, behavior: 'smooth' })
  }, [messages])
  return (
    <div
      ref={list}
      role="log"
      aria-label="Chat"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling region has to be reachable by keyboard.
      tabIndex={0}
      className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto p-4 text-sm outline-none"
    >
      {messages.length === 0 && <Welcome name={assistantName} onAsk={onAsk} />}
      {messages.map((message) => (
        <Message key={message.id} message={message} roomy={roomy} />
      ))}
      {progress && <AssistantBubble>{progress}</AssistantBubble>}
    </div>
  )
}
