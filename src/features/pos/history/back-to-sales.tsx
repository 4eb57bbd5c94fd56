import { ArrowLeft } from 'lucide-react'
import { Link } from 'react-router'

export function BackToSales() {
  return (
    <Link to="/sales" className="focus-ring inline-flex items-center gap-1.5 rounded-md hover:text-ink">
      <ArrowLeft aria-hidden="true" className="size-4" />
      <span className="max-sm:hidden">Back to Sales</span>
      <span className="sm:hidden">Back</span>
    </Link>
  )
}
