/**
 * Defines the feature flags of each deployment mode and merges an operator's overrides into them.
 * The other modes are built from the standard set and list only their differences, so a default
 * changed there reaches each mode that doesn't set that flag itself.
 */
export type DeploymentMode = 'standard' | 'marketplace' | 'supplier'

/** Which optional features are on, by their dotted names. */
export type DeploymentFlags = Record<string, boolean>

export const DEPLOYMENT_MODE_LABELS: Record<DeploymentMode, string> = {
  standard: 'Standard',
  marketplace: 'Marketplace',
  supplier: 'Supplier',
}

/**
 * Flags are looked up by plain strings, so the compiler doesn't notice a misspelt name; it just
 * reads as undefined.
 */
const STANDARD: DeploymentFlags = {
  'pricing.set_by_operator': false,
  'pricing.commission_enabled': false,
  'merchants.api_keys_enabled': true,
  'merchants.self_signup': true,
  'merchants.approval_required': false,
  'storefront.marketplace_enabled': false,
  'storefront.unified_checkout': false,
  'payouts.operator_managed': false,
  'branding.operator_customizable': false,
  'infra.show_health_metrics': true,
  'advertising.enabled': false,
  'assistant.enabled': true,
  'b2b.enabled': false,
  'b2b.discovery_enabled': false,
  'quarro.enabled': true,
}

export const DEPLOYMENT_MODE_DEFAULTS: Record<DeploymentMode, DeploymentFlags> = {
  standard: STANDARD,
  marketplace: {
    ...STANDARD,
    'pricing.set_by_operator': true,
    'pricing.commission_enabled': true,
    'merchants.self_signup': false,
    'merchants.approval_required': true,
    'storefront.marketplace_enabled': true,
    'storefront.unified_checkout': true,
    'payouts.operator_managed': true,
    'branding.operator_customizable': true,
    'advertising.enabled': true,
    'quarro.enabled': false,
  },
  supplier: { ...STANDARD, 'b2b.enabled': true, 'b2b.discovery_enabled': true },
}

/** The mode's defaults under the operator's own choices, which may add further flags. */
export function resolveDeploymentFlags(
  mode: DeploymentMode,
  overrides: DeploymentFlags = {},
): DeploymentFlags {
  // The later spread wins, flag by flag: `marketplace` with `'advertising.enabled': false` loses
  // that one and keeps `'payouts.operator_managed'` true. Null overrides spread to nothing and
  // leave the defaults.
  return { ...DEPLOYMENT_MODE_DEFAULTS[mode], ...overrides }
}
