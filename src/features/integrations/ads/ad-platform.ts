export type ReferenceTopic = Record<'id' | 'title' | 'body', string>

export interface CampaignResult {
  key: string
  name: string
  spend: number
  clicks: number
  conversions: number
  value: number
}

/** What differs between the platforms in the tabs that they share. */
export interface AdPlatform {
  id: 'google' | 'meta'
  company: string
  /** Where its ads appear, as prompts name it. */
  network: string
  /** Its full name, and what its ads are called, in the texts about automation. */
  title: string
  adsName: string
  conversionsHeader: string
  automationPreamble: string
  automationExample: string
  call<Answer>(body: Record<string, unknown>): Promise<Answer>
  performance(storeId: string): Promise<{ results: CampaignResult[]; currency?: string }>
  referenceTopics(platformName: string): ReferenceTopic[]
}
