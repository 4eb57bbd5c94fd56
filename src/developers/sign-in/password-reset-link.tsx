import type { ReactNode } from 'react'
import { getPortalHomeUrl } from '@/foundation/deployment/developer-portal'
import { AuthLink } from '@/shared/sign-in/auth-link'

/** The portal's own host has no such page, so there the link leads to the main site's. */
export function PasswordResetLink(props: { children: ReactNode; className?: string }) {
  return <AuthLink to={`${getPortalHomeUrl() ?? ''}/forgot-password`} {...props} />
}
