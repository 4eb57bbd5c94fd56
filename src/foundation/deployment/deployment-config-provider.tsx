/*
 * Reads the single configuration row, turns its mode and overrides into flags, and shares the
 * result through a context together with `refresh`, which reads it again. Consumers start with the
 * standard deployment and can tell from `isLoading` whether the first load has ended.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import { AS_VISITOR, backendClient } from '@/foundation/backend/backend-client'
import { resolveDeploymentFlags } from '@/foundation/deployment/deployment-flags'
import { DeploymentConfigContext, STANDARD_DEPLOYMENT } from '@/foundation/deployment/use-deployment-config'

/** Loads the deployment mode once at startup; the default applies until then, and on failure. */
export function DeploymentConfigProvider({ children }: { children: ReactNode }) {
  const [config, setConfig] = useState(STANDARD_DEPLOYMENT)

  const refresh = useCallback(async () => {
    try {
      const { data, error } = await backendClient
        .from('deployment_config')
        .select('mode, feature_overrides, branding')
        .eq('id', 1)
        .maybeSingle()
        .setHeader(...AS_VISITOR)
        // It is asked for once, and decides what the pages offer.
        .retry(true)
      // A failed query comes back as `error` with no data, so the lines below set the standard
      // mode. Something thrown skips them and leaves the configuration as it was.
      if (error) console.warn('deployment_config load failed, using standard defaults:', error.message)
      const mode = data?.mode ?? 'standard'
      const flags = resolveDeploymentFlags(mode, data?.feature_overrides)
      setConfig((before) => ({ ...before, mode, flags, branding: data?.branding ?? {} }))
    } catch (error) {
      console.warn('deployment_config load threw:', error)
    }
    // Runs after success and failure alike, or the pages would wait forever.
    setConfig((before) => ({ ...before, isLoading: false }))
  }, [])

  useEffect(() => {
    void refresh()
  }, [refresh])

  // Keeps the same object between renders, so consumers render again only when the configuration
  // changes.
  const value = useMemo(() => ({ ...config, refresh }), [config, refresh])
  return <DeploymentConfigContext value={value}>{children}</DeploymentConfigContext>
}
