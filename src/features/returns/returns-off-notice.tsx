/*
 * Warns that returns automation is off and says where to turn it on, with a link for those who may
 * open the settings and the same words as plain text for everybody else.
 */
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { Notice } from '@/ui/notice'

export function ReturnsOffNotice() {
  const { mayOpen } = usePermissions()
  return (
    <Notice tone="warning" title="Returns automation is off.">
      Returns are handled outside the system — no stock or accounting changes are applied automatically and
      the storefront cannot lodge returns. Turn it on in{' '}
      {mayOpen('/settings') ? (
        <Link to="/settings/general#returns" className="focus-ring underline">
          Settings → General
        </Link>
      ) : (
        'Settings → General'
      )}
      .
    </Notice>
  )
}
