import { Link } from 'react-router'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { buttonStyles } from '@/ui/button'

/** For lists that are empty because the store has no products yet; nothing for those who may not add one. */
export function FirstProductLink() {
  if (!usePermissions().hasPermission(PERMISSIONS.MANAGE_INVENTORY)) return null
  return (
    <Link to="/inventory?new=product" className={buttonStyles({ variant: 'primary' })}>
      Add product
    </Link>
  )
}
