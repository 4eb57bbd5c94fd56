import { Link } from 'react-router'
import { useOperatorCapabilities } from '../use-operator-capabilities'

/** Left out for an operator whom the guard would send straight back. */
export function ViewAllLink({
  to,
  capability,
}: {
  to: string
  capability: 'merchant_admin' | 'catalog_admin'
}) {
  if (!useOperatorCapabilities().hasCapability(capability)) return null
  return (
    <Link
      to={to}
      className="focus-ring tap-around relative whitespace-nowrap rounded-md font-medium text-brand-700 text-sm hover:underline"
    >
      View all →
    </Link>
  )
}
