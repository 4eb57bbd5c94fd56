/*
 * Shares the deployment's mode, flags and branding through a React context. Components read it
 * with the hook, and check `isLoading` before they act on a flag, because the values are mere
 * defaults until a provider supplies the real ones.
 */
import { createContext, use } from 'react'
import {
  DEPLOYMENT_MODE_DEFAULTS,
  type DeploymentFlags,
  type DeploymentMode,
} from '@/foundation/deployment/deployment-flags'

/** The deployment's own names, colours and addresses; the operator's console edits them. */
export interface DeploymentBranding {
  name?: string
  marketplace_name?: string
  currency?: string
  primary_color?: string
  logo_url?: string
  assistant_name?: string
  storefront_builder_url?: string
  storefront_builder_label?: string
  storefront_builder_logo_url?: string
  description?: string
  website?: string
  phone?: string
  address?: string
  storefront_tagline?: string
  support_email?: string
}

export interface DeploymentConfig {
  mode: DeploymentMode
  flags: DeploymentFlags
  branding: DeploymentBranding
  isLoading: boolean
  refresh(): Promise<void>
}

/**
 * What the hook returns without a provider: the standard mode's flags, marked as loading, so that
 * gates wait instead of deciding on them.
 */
export const STANDARD_DEPLOYMENT: DeploymentConfig = {
  mode: 'standard',
  flags: DEPLOYMENT_MODE_DEFAULTS.standard,
  branding: {},
  isLoading: true,
  // Does nothing, but resolves, so that callers can await it.
  refresh: async () => undefined,
}

export const DeploymentConfigContext = createContext(STANDARD_DEPLOYMENT)

export function useDeploymentConfig(): DeploymentConfig {
  return use(DeploymentConfigContext)
}
