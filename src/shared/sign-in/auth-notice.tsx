import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

const TONE = {
  error: 'border-danger-line bg-danger-surface text-danger-ink',
  info: 'border-brand-600/20 bg-brand-600/5 text-brand-700',
  success: 'border-success-line bg-success-surface text-success-ink',
}

/** The button that led to the message may be a long form below it. */
const reveal = (notice: HTMLElement | null) => notice?.scrollIntoView({ block: 'nearest' })

export interface AuthNoticeProps {
  children: ReactNode
  tone?: keyof typeof TONE
}

/** What went wrong with a whole form, or what became of it. */
export function AuthNotice({ children, tone = 'error' }: AuthNoticeProps) {
  return (
    <div
      ref={reveal}
      role={tone === 'error' ? 'alert' : undefined}
      className={cn('scroll-my-24 rounded-lg border px-3.5 py-3 text-sm', TONE[tone])}
    >
      {children}
    </div>
  )
}
