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

export interface Ad {
  id: string
  campaignId: string
  isRunning: boolean
  isDisapproved: boolean
  /** The product ids in the addresses that it links to. */
  productIds: string[]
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
  pauseCampaign(id: string): Promise<unknown>
  setBudget(id: string, daily: number): Promise<unknown>
  searchTerms?: { wasteful(): Promise<SearchTerm[]>; block(term: SearchTerm): Promise<unknown> }
}

export const productIdsIn = (links: unknown): string[] => [
  ...new Set(
    JSON.stringify(links ?? '')
      .toLowerCase()
      .match(/[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/g),
  ),
]
