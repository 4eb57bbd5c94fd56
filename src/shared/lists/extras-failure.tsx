import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { useIsFailureShown } from '@/ui/shown-failures'

interface ExtrasFailureProps {
  onRetry: () => unknown
  retrying?: boolean
  children: ReactNode
}

/** Reports that figures, or other extras around a page's content, could not be loaded: once the content itself is there. */
export function ExtrasFailure({ onRetry, retrying, children }: ExtrasFailureProps) {
  if (useIsFailureShown()) return null
  return (
    <Notice
      tone="danger"
      action={
        <Button size="sm" busy={retrying} onClick={() => void onRetry()}>
          Try again
        </Button>
      }
    >
      {children}
    </Notice>
  )
}
