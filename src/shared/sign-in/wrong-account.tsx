import type { ReactNode } from 'react'
import { Link, useNavigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { useSurfaces } from '@/foundation/auth/use-surfaces'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { Button, buttonStyles } from '@/ui/button'

interface WrongAccountProps {
  title: string
  /** Why this account doesn't get in, and whom to ask. */
  reason: string
  /** Where another account signs in. */
  signInPath: string
  children?: ReactNode
}

/** For somebody who opens a part of the platform that their account doesn't belong to. */
export function WrongAccount({ title, reason, signInPath, children }: WrongAccountProps) {
  const { user, logout } = useAuth()
  const navigate = useNavigate()
  const surfaces = useSurfaces()
  async function change() {
    await logout()
    navigate(signInPath, { replace: true })
  }
  return (
    <AuthLayout
      title={title}
      subtitle={`You are signed in as ${user?.email}. ${reason}`}
      documentTitle={`${title} · Merovant`}
    >
      <div className="flex flex-col gap-3">
        {children}
        <Button variant="primary" onClick={change}>
          Use another account
        </Button>
        {surfaces.map(({ kind, name, to }) => (
          <Link key={kind} to={to} className={buttonStyles()}>
            {`Go to ${kind === 'stores' ? 'your store' : name}`}
          </Link>
        ))}
      </div>
    </AuthLayout>
  )
}
