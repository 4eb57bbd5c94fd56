/*
 * Draws a fixed top bar for the operator console, with the brand name, the deployment mode, an
 * optional `Root` badge and the account menu. All but the sidebar state comes from the deployment
 * configuration. Signing out through the menu also drops the operator's own state.
 */
import { User } from 'lucide-react'
import { Link } from 'react-router'
import { clearSuperAdminContext } from '@/foundation/backend/backend-client'
import { DEPLOYMENT_MODE_LABELS, type DeploymentMode } from '@/foundation/deployment/deployment-flags'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { AccountMenu } from '@/shared/navigation/account-menu'
import { Badge, type Tone } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { MenuItem } from '@/ui/menu'
import { clearOperatorOtpVerified } from '../sign-in/operator-otp-mark'
import { HEALTH_METRICS_FLAG } from './arrange-navigation'

/**
 * Typed as a full `Record`, so a new deployment mode doesn't compile until it has a tone here.
 */
const MODE_TONES: Record<DeploymentMode, Tone> = {
  marketplace: 'brand',
  supplier: 'success',
  standard: 'neutral',
}

/**
 * The flag only moves the bar's left edge, to 16rem or 5rem, and only from the `lg` breakpoint up.
 * These widths have to match the sidebar's, or the bar would overlap it or leave a gap.
 */
export function OperatorHeader({ isSidebarExpanded = true }: { isSidebarExpanded?: boolean }) {
  const { branding, mode, flags } = useDeploymentConfig()
  return (
    <header
      className={cn(
        'fixed inset-x-0 top-0 z-30 flex h-[calc(4rem+var(--safe-top))] items-center gap-3 border-line border-b bg-surface pt-[var(--safe-top)] pr-3 pl-[3.75rem] lg:px-6',
        'transition-[left] duration-300 motion-reduce:transition-none',
        isSidebarExpanded ? 'lg:left-[16rem]' : 'lg:left-[5rem]',
      )}
    >
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2">
        <span className="truncate font-semibold text-ink max-sm:w-full">
          {branding.name || 'Super Admin'}
        </span>
        <Badge tone={MODE_TONES[mode]}>{DEPLOYMENT_MODE_LABELS[mode]}</Badge>
        {flags[HEALTH_METRICS_FLAG] && <Badge tone="warning">Root</Badge>}
      </div>
      <AccountMenu
        surface="operator"
        standing="Super Admin"
        signInPath="/super/login"
        onSignOut={() => {
          // Both marks belong to the operator who signs out. Without the verified-code mark
          // `OperatorGuard` answers `otp_required`, so the next entry goes through the sign-in
          // page again.
          clearSuperAdminContext()
          clearOperatorOtpVerified()
        }}
      >
        <MenuItem asChild>
          <Link to="/super/profile">
            <User aria-hidden="true" />
            My profile
          </Link>
        </MenuItem>
      </AccountMenu>
    </header>
  )
}
