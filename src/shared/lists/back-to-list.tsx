import { ArrowLeft } from 'lucide-react'
import type { MouseEvent, ReactNode } from 'react'
import { Link, useLocation, useNavigate } from 'react-router'
import { BACK_LINK } from '@/ui/page-header'

/** What the links of a list with `isKept` carry to its records. */
export const FROM_LIST = { state: { isFromList: true } }

/** The way from a record's own page to its list, as it was left. */
export function BackToList({ to, children }: { to: string; children: ReactNode }) {
  const navigate = useNavigate()
  const { state } = useLocation()
  function goBack(event: MouseEvent) {
    if (!state?.isFromList || event.metaKey || event.ctrlKey || event.shiftKey) return
    event.preventDefault()
    navigate(-1)
  }
  return (
    <Link to={to} className={BACK_LINK} onClick={goBack}>
      <ArrowLeft aria-hidden="true" />
      {children}
    </Link>
  )
}
