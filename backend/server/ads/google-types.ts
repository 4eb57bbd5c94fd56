import type { resources, services } from '@htdangkhoa/google-ads'

type CamelCase<Name> = Name extends `${infer Head}_${infer Rest}`
  ? `${Head}${Capitalize<CamelCase<Rest>>}`
  : Name

/** A protocol buffer as the REST interface writes it: names in camel case, enums by name. */
type AsJson<Value> = Value extends (infer Item)[]
  ? AsJson<Item>[]
  : Value extends object
    ? { [Name in keyof Value as CamelCase<Name>]?: AsJson<Value[Name]> }
    : Value extends number
      ? `${number}` extends `${Value}`
        ? number
        : string
      : Value

type Has<Value, Path> = Path extends `${infer Head extends keyof Value & string}.${infer Rest}`
  ? Has<NonNullable<Value[Head]>, Rest>
  : Path extends keyof Value
    ? true
    : false

/** Those of these paths that a query may select. */
export type Selectable<Path> = Path extends string
  ? Has<services.GoogleAdsRow, Path> extends true
    ? Path
    : never
  : never

export type GoogleRow = AsJson<services.GoogleAdsRow>
export type AccessibleCustomers = AsJson<services.ListAccessibleCustomersResponse>

/** By the name of their service. */
export interface GoogleResources {
  adGroupAds: AsJson<resources.AdGroupAd>
  adGroups: AsJson<resources.AdGroup>
  campaigns: AsJson<resources.Campaign>
  campaignBudgets: AsJson<resources.CampaignBudget>
  campaignCriteria: AsJson<resources.CampaignCriterion>
}
