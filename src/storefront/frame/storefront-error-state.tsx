/*
 * Shows a failure in an element with the `alert` role, so screen readers announce it when it
 * appears, with general wording for callers that pass none.
 */
import { TriangleAlert } from 'lucide-react'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'

interface StorefrontErrorStateProps {
  title?: string
  description?: string
  /**
   * Without it no button is drawn. It is called with no arguments, so the click event never
   * reaches it.
   */
  onRetry?: () => void
}

export function StorefrontErrorState({
  title = 'Something went wrong',
  description = 'We encountered an error. Please try again.',
  onRetry,
}: StorefrontErrorStateProps) {
  return (
    <div role="alert">
      <EmptyState
        icon={<TriangleAlert />}
        title={title}
        description={description}
        action={onRetry && <Button onClick={() => onRetry()}>Try Again</Button>}
      />
    </div>
  )
}
