import type { ReactNode } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { Notice } from '@/ui/notice'

export function ReadOnlyNotice() {
  return <Notice>You can look at these settings. An owner or administrator can change them.</Notice>
}

/** A form that is locked for those whose changes the backend would refuse: one of the permissions opens it. */
export function ReadOnlyWithout({
  permissions,
  children,
}: {
  permissions: readonly string[]
  children: ReactNode
}) {
  const { hasAnyPermission, loading } = usePermissions()
  const isLocked = !hasAnyPermission(...permissions)
  return (
    <fieldset disabled={isLocked} className="flex min-w-0 flex-col gap-4">
      {isLocked && !loading && <ReadOnlyNotice />}
      {children}
    </fieldset>
  )
}
