/*
 * Gives each verification tier its label and tone, shared by the page's tabs, the badge and the
 * review toast.
 */
import { StatusBadge } from '@/ui/badge'
import type { VerificationTier } from './sourcing-service'

export const VERIFICATION_TIER_TABS = [
  { value: 'unverified', label: 'Unverified', tone: 'warning' },
  { value: 'verified_documents', label: 'Verified (documents)', tone: 'brand' },
  { value: 'verified_transacted', label: 'Trusted supplier', tone: 'success' },
  { value: 'suspended', label: 'Suspended', tone: 'danger' },
  { value: 'all', label: 'All', tone: 'neutral' },
] as const

/**
 * Gives undefined for a tier that has no tab, so callers use `?.`; the badge then has neither text
 * nor tone.
 */
export const describeTier = (tier: VerificationTier) =>
  VERIFICATION_TIER_TABS.find(({ value }) => value === tier)

export function TierBadge({ tier }: { tier: VerificationTier }) {
  const described = describeTier(tier)
  return <StatusBadge tone={described?.tone}>{described?.label}</StatusBadge>
}
