/*
 * Holds the operator roles, the capabilities each one starts with and the helpers that turn stored
 * values into labels. A role and its capabilities are stored separately, so a role may carry a set
 * that differs from its preset; isPreset tells the two cases apart.
 */
import { OPERATOR_CAPABILITIES } from '../capabilities'

export const OPERATOR_ROLES = [
  { value: 'platform_owner', label: 'Platform owner', description: 'Everything, including operator roles.' },
  {
    value: 'operations',
    label: 'Operations',
    description: 'Merchants, agencies, catalogue, support and platform configuration. No money movement.',
  },
  { value: 'finance', label: 'Finance', description: 'Commissions, payouts and settlements.' },
  {
    value: 'support',
    label: 'Support',
    description: 'Support desk and merchant records, read-only elsewhere.',
  },
  { value: 'analyst', label: 'Analyst', description: 'Infrastructure, logs and the audit trail.' },
]

export const OPERATOR_ROLE_PRESETS: Record<string, string[]> = {
  platform_owner: ['all'],
  operations: [
    'merchant_admin',
    'agency_admin',
    'catalog_admin',
    'support_desk',
    'platform_config',
    'observability',
    'quarro_admin',
  ],
  finance: ['money_movement', 'observability'],
  support: ['support_desk', 'merchant_admin', 'observability'],
  analyst: ['observability'],
}

export interface OperatorRole {
  role: string
  capabilities: string[]
}

/** What an operator without an assignment is. */
export const PLATFORM_OWNER: OperatorRole = { role: 'platform_owner', capabilities: ['all'] }

/**
 * A role that is not in the list shows as its raw value.
 */
export const roleLabel = (role: string) => OPERATOR_ROLES.find(({ value }) => value === role)?.label ?? role

export const capabilityLabel = (capability: string) =>
  OPERATOR_CAPABILITIES.find(({ value }) => value === capability)?.label ?? capability

/**
 * Order does not matter. The entries of a preset are distinct, so equal length plus full coverage
 * leaves no room for extras: support with its three capabilities in another order is true, without
 * observability it is 2 against 3 and false.
 */
export function isPreset({ role, capabilities }: OperatorRole): boolean {
  const preset = OPERATOR_ROLE_PRESETS[role] ?? []
  return preset.length === capabilities.length && preset.every((one) => capabilities.includes(one))
}
