import type { ReferenceTopic } from './ad-platform'

interface OwnTexts {
  company: string
  connect: [title: string, body: string]
  campaigns: string
  moreRules?: string
  conversions: [title: string, body: string]
  safety?: string
}

export const adsReferenceTopics = (name: string, own: OwnTexts): ReferenceTopic[] => [
  {
    id: 'what',
    title: `What ${own.company} Ads in ${name} does`,
    body: `Look after your advertising from inside your store.
• The AI drafts campaigns and copy for one of five goals, from your real products, stock and margins.
• Your online and in-store sales are reported, so return on ad spend is measured against real orders.
• Rules or Autonomous Marketing tend your campaigns within your limits. They know your costs, which ${own.company} doesn't.`,
  },
  {
    id: 'connect',
    title: own.connect[0],
    body: `${own.connect[1]}\nSome features stay pending until ${own.company} approves API access.`,
  },
  {
    id: 'campaigns',
    title: 'Building campaigns with AI',
    body: `${own.campaigns}\nThe copy is screened against advertising policy. Nothing runs until you have reviewed the draft and published it from your ad account.`,
  },
  {
    id: 'automations',
    title: 'Automatic rules & Autonomous Marketing',
    body: `Rules are checked every hour. An ad belongs to the product whose page it links to.
• Pause ads for products with fewer than 5 units, or your own limit.
• Raise a budget by 10% a day while its return on ad spend beats 4×.
• Pause a campaign when a product's margin falls under 15%, or your own floor.
• Email a daily performance digest.${own.moreRules ?? ''}
For anything else, describe a custom automation in plain language.
Autonomous Marketing does this upkeep for you, and pauses your campaigns before they pass the monthly cap; you switch them on again. A change above your approval threshold waits on this page for your approval, and you are told.`,
  },
  {
    id: 'conversions',
    title: own.conversions[0],
    body: `${own.conversions[1]}
Customer details are hashed before they leave. Attribution needs volume: a few sales a day may not show right away.
Shoppers in the EU, UK and Switzerland must agree on a consent banner first. The storefront has none, so their purchases are not reported.`,
  },
  {
    id: 'safety',
    title: 'Safety & availability',
    body: `• Drafts are screened, and running ads are watched for disapprovals.
• While three or more ads are disapproved, rules only pause. Fix those ads or contact support.
• For its first 30 days, an account's budgets are not raised above 50 USD a day.${own.safety ?? ''}`,
  },
]
