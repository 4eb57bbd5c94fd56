/*
 * Holds the agency roles, the sections of the portal and the texts for both. A capability list is
 * either a set of section names or contains "all", and namedSections turns the latter into an
 * empty list for forms and labels.
 */
import type { AgencyRole } from '@/services/agencies/agency-service'

/**
 * The literal tuple lets the role dialog build its zod enum from it, and its order is the order of
 * the radio options there.
 */
export const AGENCY_ROLES = ['owner', 'admin', 'member'] as const

export const AGENCY_ROLE_LABELS: Record<AgencyRole, string> = {
  owner: 'Owner',
  admin: 'Admin',
  member: 'Member',
}

export const AGENCY_ROLE_DESCRIPTIONS: Record<AgencyRole, string> = {
  owner: 'Can do everything, including managing the agency’s people.',
  admin: 'Manages merchants, invitations and day-to-day operations.',
  member: 'Sees the agency, without managing it.',
}

export type AgencySection = 'merchants' | 'integrations' | 'branding' | 'team' | 'support'

export const AGENCY_CAPABILITY_SECTIONS: { value: AgencySection; label: string; hint: string }[] = [
  {
    value: 'merchants',
    label: 'Merchants',
    hint: 'Client merchants, their detail, wholesale applications and onboarding.',
  },
  {
    value: 'integrations',
    label: 'Integrations',
    hint: 'Third-party credentials, connected apps and API clients.',
  },
  { value: 'branding', label: 'Branding', hint: 'Brand, appearance and domains.' },
  { value: 'team', label: 'Team', hint: 'Members and invitations.' },
  { value: 'support', label: 'Support', hint: 'The support desk.' },
]

/**
 * useMayRead falls back to this when a non-owner has no capability list of their own, and the role
 * dialog uses it to preset the ticks.
 */
export const DEFAULT_AGENCY_CAPABILITIES: Record<AgencyRole, string[]> = {
  owner: ['all'],
  admin: ['all'],
  member: ['merchants', 'support'],
}

/** The sections that a list names one by one; "all" names none. */
export const namedSections = (capabilities: string[]) => (capabilities.includes('all') ? [] : capabilities)

/**
 * A name without a matching section is shown as it stands instead of being dropped. A list with
 * "all" gives an empty string, which callers can use to hide the line.
 */
export const sectionLabels = (capabilities: string[]) =>
  namedSections(capabilities)
    .map((one) => AGENCY_CAPABILITY_SECTIONS.find(({ value }) => value === one)?.label ?? one)
    .join(', ')
