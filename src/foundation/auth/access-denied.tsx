/*
 * Answers a refused page according to the person's situation. Somebody without a store gets
 * NoStore, whichever form was asked for; others get the refusal inline or as a dialog. The dialog
 * leads back or on to `fallbackPath`, while the inline form only leads back.
 */
import { TriangleAlert } from 'lucide-react'
import { useNavigate } from 'react-router'
import { NoStore } from '@/foundation/auth/no-store'
import { useCurrentStore } from '@/foundation/store/use-store'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'

/**
 * The caller sets the circle's size and the icon takes half of it, so `size-12` holds an icon as
 * large as `size-6`.
 */
function Warning({ className }: { className: string }) {
  return (
    <span
      className={cn(
        'flex shrink-0 items-center justify-center rounded-full bg-danger-surface text-danger',
        className,
      )}
    >
      <TriangleAlert className="size-1/2" aria-hidden="true" />
    </span>
  )
}

export interface AccessDeniedProps {
  fallbackPath: string
  /** Inline instead of in a dialog. */
  showMessage: boolean
}

export default function AccessDenied({ fallbackPath, showMessage }: AccessDeniedProps) {
  const navigate = useNavigate()
  const { hasStore } = useCurrentStore()
  const goBack = () => navigate(-1)
  // Comes before both forms, as a missing store is a different matter from a missing permission.
  // The hooks have to stay above this return, since React needs them called in the same order on
  // every render.
  if (!hasStore) return <NoStore />
  if (showMessage) {
    return (
      <div className="flex min-h-[50dvh] flex-col items-center justify-center gap-4 px-4 text-center">
        <Warning className="size-12" />
        <h2 className="font-semibold text-ink text-lg">Access Denied</h2>
        <p className="max-w-md text-ink-soft text-sm">
          You don't have permission to access this page. Please contact your store administrator if you
          believe this is an error.
        </p>
        <Button onClick={goBack}>Go Back</Button>
      </div>
    )
  }
  // Closing counts as going back, so the dialog can't be dismissed to reach the page. The primary
  // button replaces the history entry, and its label names Sales only if `fallbackPath` is exactly
  // `/sales`.
  return (
    <Dialog
      onClose={goBack}
      size="sm"
      title={
        <span className="flex items-center gap-3">
          <Warning className="size-9" />
          Access denied
        </span>
      }
      description="You don't have permission to view this page in the current store. If you need access, please contact your store owner or administrator to update your role."
      footer={
        <>
          <Button onClick={goBack}>Go back</Button>
          <Button data-autofocus variant="primary" onClick={() => navigate(fallbackPath, { replace: true })}>
            {fallbackPath === '/sales' ? 'Go to Sales' : 'Go to your first page'}
          </Button>
        </>
      }
    />
  )
}
