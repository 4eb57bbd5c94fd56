import { ChevronDown, LogOut, User } from 'lucide-react'
import { Link, useNavigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { clearSuperAdminContext } from '@/foundation/backend/backend-client'
import { DEPLOYMENT_MODE_LABELS, type DeploymentMode } from '@/foundation/deployment/deployment-flags'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { UserAvatar } from '@/shared/avatars/user-avatar'
import { Badge, type Tone } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { Menu, MenuItem, MenuSeparator } from '@/ui/menu'
import { clearOperatorOtpVerified } from '../sign-in/operator-otp-mark'
import { HEALTH_METRICS_FLAG } from './arrange-navigation'

const MODE_TONES: Record<DeploymentMode, Tone> = {
  marketplace: 'brand',
  supplier: 'success',
  standard: 'neutral',
}

function AccountMenu() {
  const { user, logout } = useAuth()
  const navigate = useNavigate()
  if (!user) return null
  const { avatar, name, email } = user

  async function signOut() {
    clearSuperAdminContext()
    clearOperatorOtpVerified()
    await logout()
    navigate('/super/login', { replace: true })
  }

  return (
    <Menu
      className="w-64"
      trigger={
        <button
          type="button"
          aria-label={`Account of ${name || email}`}
          className="focus-ring tap group flex shrink-0 items-center gap-2.5 rounded-lg px-1.5 py-1 text-left transition-colors hover:bg-ink/4"
        >
          <UserAvatar {...{ avatar, name, email }} />
          <span className="hidden flex-col sm:flex">
            <span className="max-w-48 truncate font-medium text-ink text-sm">{name || email}</span>
            <span className="text-ink-faint text-xs">Super Admin</span>
          </span>
          <ChevronDown
            aria-hidden="true"
            className="size-4 text-ink-faint transition-transform group-data-[state=open]:rotate-180"
          />
        </button>
      }
    >
      <div className="px-2 py-2">
        <p className="truncate font-semibold text-ink">{name || 'Super Admin'}</p>
        <p className="truncate text-ink-soft text-xs">{email}</p>
      </div>
      <MenuSeparator />
      <MenuItem asChild>
        <Link to="/super/profile">
          <User aria-hidden="true" />
          My profile
        </Link>
      </MenuItem>
      <MenuItem tone="danger" onSelect={() => void signOut()}>
        <LogOut aria-hidden="true" />
        Sign out
      </MenuItem>
    </Menu>
  )
}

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
      <AccountMenu />
    </header>
  )
}
