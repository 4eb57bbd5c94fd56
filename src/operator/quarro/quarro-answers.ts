/*
 * Describes the shapes that the generator's answers are read into, and derives the row types that
 * the pages use from the same schemas. Most fields repair themselves: a missing or mistyped value
 * becomes a neutral one, so a single bad field doesn't fail a whole report. What still fails is
 * the structure, such as a list that is a string or a row that isn't an object.
 */
import * as z from 'zod'

// The generator is another system with its own releases: a count that it leaves out is 0, a list empty.
const count = z.number().catch(0)
/**
 * Null is kept apart from 0 here: a rate of 0 is a real result, while null means there is nothing
 * to show a percentage of.
 */
const rate = z.number().nullable().catch(null)
/**
 * Null and missing both become '', so the pages test these fields for truth and never for null.
 */
const text = z.string().catch('')
/**
 * Coerced, so that a numeric id such as 42 becomes "42" and fits row keys and requests that expect
 * a string.
 */
const id = z.coerce.string()
const listOf = <Item>(item: z.ZodType<Item>) =>
  z
    .array(item)
    .nullish()
    .transform((items) => items ?? [])

export const quarroOverview = z.object({
  workspaces: count,
  users: count,
  storefronts: count,
  storefrontsLast30Days: count,
  generatedAt: text,
})

const workspace = z.object({
  id,
  name: text,
  ownerName: text,
  ownerEmail: text,
  memberCount: count,
  createdAt: text,
})
export const workspacePage = z.object({ workspaces: listOf(workspace), total: count })
export type QuarroWorkspace = z.infer<typeof workspace>

const user = z.object({
  id,
  email: text,
  displayName: text,
  workspaceName: text,
  storefrontCount: count,
  isSuspended: z.boolean().catch(false),
  lockedUntil: text,
  failedLoginAttempts: count,
  createdAt: text,
})
export const userPage = z.object({
  users: listOf(user),
  total: count,
  signupTrend: listOf(z.object({ count })),
})
export type QuarroUser = z.infer<typeof user>

const agency = z.object({
  id,
  name: text,
  ownerEmail: text,
  memberCount: count,
  clientCount: count,
  domains: listOf(z.object({ hostname: text, status: text })),
  createdAt: text,
})
export const agencyPage = z.object({ agencies: listOf(agency), total: count })
export type QuarroAgency = z.infer<typeof agency>

export const automationReport = z.object({
  appsEnabled: count,
  appsWithAutoApply: count,
  staleCount: count,
  appsOverdueForScan: count,
  autoAppliedCount: count,
  merchantApprovedCount: count,
  unattributedAcceptedCount: count,
  byStatus: z.record(z.string(), count).catch({}),
  topCategories: listOf(z.object({ category: text, count })),
})

const fault = z.object({
  fingerprint: text,
  sampleMessage: text,
  affectedStorefronts: count,
  occurrences: count,
})
export const storefrontHealthReport = z.object({
  totalOpen: count,
  awaitingReview: count,
  fixedLast7Days: count,
  revertedLast7Days: count,
  autoFixSuccessRate: rate,
  reopenRate: rate,
  topFingerprints: listOf(fault),
})
export type StorefrontFault = z.infer<typeof fault>
