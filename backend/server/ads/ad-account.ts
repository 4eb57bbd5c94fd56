import type { Backend } from '../backend.ts'

export type AdProvider = 'google' | 'meta'

export interface AdStore {
  backend: Backend
  storeId: string
}

/** Amounts are in the ad account's currency. Spend and value cover the last 30 days. */
export interface Campaign {
  id: string
  name: string
  isRunning: boolean
  /** Several campaigns may share one budget. */
  budgets: { id: string; daily: number }[]
  spend: number
  value: number
  spentThisMonth: number
}

/** An ad group at Google, an ad set at Meta. */
export interface AdGroup {
  id: string
  campaignId: string
  name: string
  isRunning: boolean
  /** 0 where the platform does the bidding. */
  bid: number
}

export interface Ad {
  id: string
  campaignId: string
  groupId: string
  isRunning: boolean
  isDisapproved: boolean
  /** How the product pages that it links to are named: by a product's id, or by the start of a variant's. */
  pageKeys: string[]
}

export interface SearchTerm {
  campaignId: string
  text: string
}

/** What the runner needs of an ad account, whoever hosts it. */
export interface AdAccount extends AdStore {
  provider: AdProvider
  currency(): Promise<string>
  campaigns(): Promise<Campaign[]>
  ads(): Promise<Ad[]>
  setAdRunning(id: string, isRunning: boolean): Promise<unknown>
  groups(): Promise<AdGroup[]>
  pauseGroup(id: string): Promise<unknown>
  setBid(id: string, bid: number): Promise<unknown>
  pauseCampaign(id: string): Promise<unknown>
  setBudget(id: string, daily: number): Promise<unknown>
  searchTerms?: { wasteful(): Promise<SearchTerm[]>; block(term: SearchTerm): Promise<unknown> }
}

const ID = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g
// Takes each name whole: a lookbehind would read a long one again from every letter of it.
const NAMED_PAGE = /\/product\/[a-z0-9-]*-([0-9a-f]{8})(?![a-z0-9-])/g

export function pageKeysIn(links: unknown): string[] {
  const text = JSON.stringify(links ?? '').toLowerCase()
  const namedKeys = [...text.matchAll(NAMED_PAGE)].flatMap(([, key]) => key ?? [])
  return [...(text.match(ID) ?? []), ...namedKeys]
}
