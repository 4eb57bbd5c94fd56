/*
 * Wraps the operator pages in the shared `ConsoleFrame` and supplies what is particular to this
 * console: home and sign-in paths, sidebar, heading and sign-out steps. The frame hands
 * `OperatorSidebar` a callback through which the sidebar reports its expanded state. Name, mode
 * and badges come from the deployment configuration.
 */
import { clearSuperAdminContext } from '@/foundation/backend/backend-client'
import { DEPLOYMENT_MODE_LABELS, type DeploymentMode } from '@/foundation/deployment/deployment-flags'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useRouteDocumentTitle } from '@/foundation/deployment/use-document-title'
import { ConsoleFrame } from '@/shared/navigation/console-frame'
import { Badge, type Tone } from '@/ui/badge'
import { clearOperatorOtpVerified } from '../sign-in/operator-otp-mark'
import { HEALTH_METRICS_FLAG } from './arrange-navigation'
import { OperatorSidebar } from './operator-sidebar'

/**
 * The `Record` type demands a tone for every deployment mode, so the lookup in the heading can't
 * come back empty.
 */
const MODE_TONES: Record<DeploymentMode, Tone> = {
  marketplace: 'brand',
  supplier: 'success',
  standard: 'neutral',
}

export function OperatorLayout() {
  const { branding, mode, flags } = useDeploymentConfig()
  useRouteDocumentTitle('/super', 'Super Admin', 'Overview')
  return (
    <ConsoleFrame
      home="/super"
      errorSource="react:render:super-admin"
      surface="operator"
      standing="Super Admin"
      signInPath="/super/login"
      onSignOut={() => {
        // Ends the all-stores mode and forgets the verified code together, so neither carries over
        // to the next account in this browser.
        clearSuperAdminContext()
        clearOperatorOtpVerified()
      }}
      sidebar={(onExpandedChange) => <OperatorSidebar onExpandedChange={onExpandedChange} />}
      heading={
        <>
          <span className="truncate font-semibold text-ink max-sm:w-full">
            {branding.name || 'Super Admin'}
          </span>
          <Badge tone={MODE_TONES[mode]}>{DEPLOYMENT_MODE_LABELS[mode]}</Badge>
          {flags[HEALTH_METRICS_FLAG] && <Badge tone="warning">Root</Badge>}
        </>
      }
    />
  )
}
