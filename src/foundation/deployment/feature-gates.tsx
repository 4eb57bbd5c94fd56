import type { ReactNode } from 'react'
import { Navigate } from 'react-router'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { useCurrentStore } from '@/foundation/store/use-store'
import { Spinner } from '@/ui/spinner'

function Waiting() {
  return (
    <div role="status" aria-label="Loading" className="flex min-h-[50dvh] items-center justify-center">
      <Spinner className="size-6 text-brand-600" />
    </div>
  )
}

/** For pages of a store that sells to other businesses. */
export function B2BGate({ children, fallback = null }: { children: ReactNode; fallback?: ReactNode }) {
  const config = useDeploymentConfig()
  const store = useCurrentStore()
  const enabled = useB2BEnabled()
  if (config.isLoading || (store.isLoading && !store.isInitialized)) return <Waiting />
  return enabled ? children : fallback
}

interface DeploymentFlagGateProps {
  flag: string
  children: ReactNode
  fallback?: ReactNode
  /** Shows the children while the flag is off instead. */
  invert?: boolean
}

/** For a section that depends on a deployment flag; renders nothing until the flags are known. */
export function DeploymentFlagGate({
  flag,
  children,
  fallback = null,
  invert = false,
}: DeploymentFlagGateProps) {
  const { flags, isLoading } = useDeploymentConfig()
  if (isLoading) return null
  return Boolean(flags[flag]) !== invert ? children : fallback
}

export interface DeploymentFlagRouteProps {
  flag: string
  redirectTo?: string
  children: ReactNode
}

/** For pages of a feature that the deployment may have switched off. */
export function DeploymentFlagRoute({ flag, redirectTo = '/super', children }: DeploymentFlagRouteProps) {
  const { flags, isLoading } = useDeploymentConfig()
  if (isLoading) return <Waiting />
  return flags[flag] ? children : <Navigate to={redirectTo} replace />
}
