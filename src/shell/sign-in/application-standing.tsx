/*
 * Tells applicants how their store application stands, on a card with a title, a text and actions
 * below. An approved one can be opened, which first refreshes the user and then loads the
 * dashboard redirect, or followed by another application through the caller's callback. Without
 * approval, the card says that the application is pending.
 */
import { CircleCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthCard } from '@/shared/sign-in/auth-card'
import { Button, buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'

interface ApplicationStandingProps {
  /**
   * The id may be null, in which case the redirect names no store.
   */
  application: { business_name: string; status: string; store_id: string | null }
  onApplyAgain: () => void
}

function Standing({ title, text, children }: { title: string; text: string; children: ReactNode }) {
  return (
    <AuthCard className="flex flex-col items-center text-center">
      <CircleCheck aria-hidden="true" className="size-14 stroke-[1.5] text-success" />
      <h1 className="mt-4 wrap-anywhere font-semibold text-2xl text-ink tracking-tight">{title}</h1>
      <p className="mt-2 text-pretty text-[0.9375rem] text-ink-soft leading-6">{text}</p>
      <div className="mt-8 flex w-full flex-col gap-3">{children}</div>
    </AuthCard>
  )
}

/** Where an application stands that is waiting or was approved. */
export function ApplicationStanding({ application, onApplyAgain }: ApplicationStandingProps) {
  const { user, refreshUser } = useAuth()
  const { business_name, status, store_id } = application
  // Loaded anew, since the store has been opened after this page was.
  const open = useAppMutation({
    mutationFn: refreshUser,
    // Runs only once refreshUser has succeeded. An id of abc leads to
    // /dashboard-redirect?store=abc, null to /dashboard-redirect.
    onSuccess: () => window.location.assign(`/dashboard-redirect${store_id ? `?store=${store_id}` : ''}`),
  })
  // The only status that is tested. Whatever else comes in is shown as pending, so a refused
  // application must not be passed here.
  if (status === 'approved') {
    return (
      <Standing title={`${business_name} was approved`} text="Your store is ready for you to set up.">
        <AuthButton type="button" loading={open.isPending} onClick={() => open.mutate()}>
          Open your store
        </AuthButton>
        <Button size="lg" onClick={onApplyAgain}>
          Apply for another store
        </Button>
      </Standing>
    )
  }
  // The name is optional: Ada reads "Thanks, Ada." and a missing name "Thanks."
  return (
    <Standing
      title="Application submitted"
      text={`Thanks${user?.name ? `, ${user.name}` : ''}. Your application for ${business_name} is pending review. We'll let you know by email once it's decided.`}
    >
      <a href="/app" className={cn(buttonStyles({ size: 'lg' }), 'w-full')}>
        Back to dashboard
      </a>
    </Standing>
  )
}
