/*
 * Shows a notice that the page isn't available, titled by the section of the current path or
 * "Welcome" as the fallback, with a link that leads on to the user's store.
 */
import { useLocation } from 'react-router'
import { getRouteSectionLabel } from '@/foundation/deployment/document-title'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'

/** A page of a console that isn't there yet. */
export default function PublicToComePage() {
  const title = getRouteSectionLabel(useLocation().pathname, '', 'Welcome')
  return (
    <AuthLayout
      title={title}
      subtitle="This page isn't available yet."
      documentTitle={`${title} · Merovant`}
      footer={<AuthLink to="/dashboard-redirect">Go to your store</AuthLink>}
    />
  )
}
