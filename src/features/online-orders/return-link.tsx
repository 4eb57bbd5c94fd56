import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'

/** Names a return of an order, and opens it for those who may see returns. */
export function ReturnLink({ id, return_number }: { id: string; return_number: string }) {
  const name = `return ${return_number}`
  if (!usePermissions().hasPermission('view_returns')) return name
  return (
    <Link
      to={`/returns?return=${id}`}
      className="focus-ring tap rounded-sm font-medium text-brand-600 hover:underline"
    >
      {name}
    </Link>
  )
}
