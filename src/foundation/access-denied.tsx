/*
 * Tells people that they may not open a page, either as a message in its place or as a dialog over
 * it. Both forms offer the way back through the history, and the dialog also offers
 * `fallbackPath`.
 */
import { TriangleAlert } from 'lucide-react'
import { useNavigate } from 'react-router'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'

function Warning() {
  return (
    <span className="flex size-12 items-center justify-center rounded-full bg-danger-surface text-danger">
      <TriangleAlert className="size-6" aria-hidden="true" />
    </span>
  )
}

export interface AccessDeniedProps {
  fallbackPath: string
  /** Inside the page instead of in a dialog over it. */
  showMessage: boolean
}

export default function AccessDenied({ fallbackPath, showMessage }: AccessDeniedProps) {
  const navigate = useNavigate()
  // Also runs when the dialog is closed, so dismissing it leaves the refused page instead of
  // uncovering it.
  const goBack = () => navigate(-1)
  if (showMessage) {
    return (
      <div className="flex min-h-[50dvh] flex-col items-center justify-center gap-4 px-4 text-center">
        <Warning />
        <h2 className="font-semibold text-ink text-lg">Access Denied</h2>
        <p className="max-w-md text-ink-soft text-sm">
          You don't have permission to access this page. Please contact your store administrator if you
          believe this is an error.
        </p>
        <Button onClick={goBack}>Go Back</Button>
      </div>
    )
  }
  // Going to `fallbackPath` replaces the refused page's history entry. Were it pushed instead, the
  // browser's back button would lead to the refusal again.
  return (
    <Dialog
      onClose={goBack}
      size="sm"
      title="Access denied"
      description="You don't have permission to view this page in the current store. If you need access, please contact your store owner or administrator to update your role."
      footer={
        <>
          <Button onClick={goBack}>Go back</Button>
          <Button variant="primary" onClick={() => navigate(fallbackPath, { replace: true })}>
            Go to Sales
          </Button>
        </>
      }
    >
      <Warning />
    </Dialog>
  )
}
