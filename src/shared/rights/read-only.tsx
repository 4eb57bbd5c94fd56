import { type ReactNode, useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { FailureOutlet } from '@/ui/failed-state'
import { Notice } from '@/ui/notice'

export function ReadOnlyNotice({ of = 'these settings' }: { of?: string }) {
  return <Notice>{`You can look at ${of}. An owner or administrator can change them.`}</Notice>
}

/**
 * A form that is locked for those whose changes the backend would refuse: one of the permissions opens it. What fails to
 * load in it shows below the lock, so that they can try again.
 */
export function ReadOnlyWithout({
  permissions,
  children,
}: {
  permissions: readonly string[]
  children: ReactNode
}) {
  const { hasAnyPermission, loading } = usePermissions()
  const isLocked = !hasAnyPermission(...permissions)
  const [outlet, setOutlet] = useState<Element | null>(null)
  return (
    <>
      <fieldset disabled={isLocked} className="flex min-w-0 flex-col gap-4">
        {isLocked && !loading && <ReadOnlyNotice />}
        <FailureOutlet value={isLocked ? outlet : null}>{children}</FailureOutlet>
      </fieldset>
      {isLocked && <div ref={setOutlet} className="empty:hidden" />}
    </>
  )
}
