import { ReceiptText } from 'lucide-react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { buttonStyles } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'

/** What a store sees before its first sale, in place of lists, filters and exports. */
export function NoSalesYet() {
  const { mayOpen } = usePermissions()
  return (
    <EmptyState
      icon={<ReceiptText />}
      title="No sales yet"
      description="What your tills sell appears here."
      action={
        mayOpen('/sales/new') && (
          <Link to="/sales/new" className={buttonStyles({ variant: 'primary' })}>
            Make your first sale
          </Link>
        )
      }
    />
  )
}
