/*
 * Links back to the sales page, with a shorter text on small screens.
 */
import { ArrowLeft } from 'lucide-react'
import { Link } from 'react-router'
import { BACK_LINK } from '@/ui/page-header'

export function BackToSales() {
  return (
    <Link to="/sales" className={BACK_LINK}>
      <ArrowLeft aria-hidden="true" />
      <span className="max-sm:hidden">Back to Sales</span>
      <span className="sm:hidden">Back</span>
    </Link>
  )
}
