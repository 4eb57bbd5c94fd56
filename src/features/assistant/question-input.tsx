import { ArrowUp } from 'lucide-react'
import { type RefObject, useLayoutEffect } from 'react'
import { useLocation } from 'react-router'
import { IconButton } from '@/ui/icon-button'

interface QuestionInputProps {
  ref: RefObject<HTMLTextAreaElement | null>
  assistantName: string
  value: string
  isPending: boolean
  onValueChange: (text: string) => void
  onSend: (text: string) => void
}

export function QuestionInput({
  ref,
  assistantName,
  value,
  isPending,
  onValueChange,
  onSend,
}: QuestionInputProps) {
  const canSend = value.trim() !== '' && !isPending
  const isTill = /\/sales\/(new|checkout)$/.test(useLocation().pathname)
  useLayoutEffect(() => {
    if (!ref.current) return
    ref.current.style.height = 'auto'
    if (value) ref.current.style.height = `${ref.current.scrollHeight}px`
  }, [ref, value])
  return (
    <div className="m-3 mt-0 flex items-end gap-2 rounded-xl border border-line-strong p-1.5 focus-within:border-brand-500">
      <textarea
        ref={ref}
        // What is scanned at the till is sold, and not asked about.
        data-scanner-input={isTill}
        rows={1}
        aria-label="Your question"
        placeholder={`Ask ${assistantName} anything…`}
        value={value}
        onChange={(event) => onValueChange(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.shiftKey) return
          event.preventDefault()
          if (canSend) onSend(value)
        }}
        className="max-h-[160px] min-w-0 flex-1 resize-none self-center bg-transparent px-2 py-1.5 pointer-coarse:text-base text-sm outline-none placeholder:text-ink-faint"
      />
      <IconButton
        size="sm"
        variant="primary"
        label="Send"
        icon={<ArrowUp />}
        disabled={!canSend}
        onClick={() => onSend(value)}
      />
    </div>
  )
}
