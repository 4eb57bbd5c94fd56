/** Each line of a body is a paragraph, or a bullet item when it starts with "•". */
export const PRICING_CONFIGURATION_NOTES = [
  {
    id: 'rules-vs-products',
    title: 'Rules vs. product prices',
    body: `A rule is a discount plus the conditions under which it applies. It targets every product, a category or products you choose. It changes online prices only: the till charges the price in the inventory. Lower that one too, and online shoppers get both reductions.
The products tab shows each base price and the final price after the product's own P1 rule. To see the highest-priority matching rule of any level, choose a shopper under "Preview as…". Editing a price on a row creates or updates a rule for that product alone; if you open a wider rule from there, the editor tells you.`,
  },
  {
    id: 'pricing-context',
    title: 'Pricing Context (the Advanced filters)',
    body: `"Preview as…" shows you prices as a given shopper would see them. It changes no rule and only filters the table.
• Region: one of the regions you mapped in Currency Management.
• RFM segment: a behaviour group, derived automatically from a customer's purchases.
• Customer tier: a loyalty tier that you assign by hand.`,
  },
  {
    id: 'view-currency',
    title: 'Viewing prices in another currency',
    body: `With more than one currency, "View in" converts the prices you see at that currency's rate. No stored price or rule changes. To limit a rule to one currency, choose it on the rule itself.`,
  },
  {
    id: 'regions',
    title: 'Regions & location-based pricing',
    body: `You define regions once, in Currency Management, by mapping a currency to countries, states or cities. They then serve as conditions of location-based (P3) rules and in the preview.
A shopper outside every region sees your default currency, unless another has "Use for all other regions" switched on. Only one currency can have it at a time.
For example, with KES as your default, GBP mapped to the United Kingdom and USD for all other regions, London sees GBP and Tokyo sees USD.
The built-in storefront shows every price in KES and doesn't know where a shopper is, so rules for a region don't apply there.`,
  },
  {
    id: 'bulk-actions',
    title: 'Applying a rule to many products at once',
    body: `Select product rows, then choose "Create Rule" to make a rule for them, or assign them to an existing product rule. Assigning adds to the rule's targets and never removes any.`,
  },
  {
    id: 'discount-type',
    title: 'Percentage vs. fixed-amount discounts',
    body: `A percentage comes off the base price and scales with it: 10% turns 50 into 45 and 500 into 450. Choose it for products of mixed prices.
A fixed amount is subtracted in your base currency and never takes a price below zero: 10 off turns 50 into 40 and 8 into 0. Choose it when the saving should be exact.`,
  },
  {
    id: 'conditions-anded',
    title: 'How conditions combine on a rule',
    body: `Region, segment and tier combine with AND, and one you leave blank means any. A rule for "Champions" and "Gold" applies only to customers who are both. Several regions on one rule are alternatives.
For "Champions" or "Gold", create two rules.`,
  },
  {
    id: 'time-scheduling',
    title: 'Scheduling rules (dates, times, and days)',
    body: `Under "Advanced Options" you set start and end dates (blank means always), and a daily time range and weekdays, all in your store's time zone. A range must end on the day it starts.
Time-based rules belong at P4, so a higher-priority product, customer or region rule wins where they overlap.`,
  },
  {
    id: 'remove-vs-delete',
    title: 'Removing a discount vs. deleting a rule',
    body: `"Remove discount" on a product row deactivates its rule, for every product it covers. The rule stays and you can switch it on again; you delete it from the rule itself.
A deactivated rule is not counted among active rules and never affects storefront prices.`,
  },
  {
    id: 'no-rule-matches',
    title: 'What shoppers pay when no rule matches',
    body: `Your product sells at its base price. There is no hidden default discount, and dynamic pricing never marks a product up on your storefront.`,
  },
  {
    id: 'auto-conversion',
    title: 'Auto-conversion vs. manual rates',
    body: `Each currency other than your default either follows market rates or uses a fixed rate you enter. Market rates are fetched every day, and when somebody opens the currency tab or presses "Refresh Rates" there. Your default currency's rate is always 1.`,
  },
  {
    id: 'view-regions',
    title: 'The "View Regions" button',
    body: `On the products tab, it opens a read-only list of the regions you mapped in Currency Management. You edit regions only there.`,
  },
  {
    id: 'pricing-vs-promotions',
    title: 'Dynamic Pricing rules vs. Promotions vs. Campaigns',
    body: `• A pricing rule silently changes a storefront price when its conditions are met.
• A promotion is a deal claimed at checkout, with eligibility and usage tracking. You keep it under Marketing.
• A campaign is the budgeted, measured push around a deal, also under Marketing.
As a rule of thumb: change a price with a rule, offer a deal with a promotion, and spread the word with a campaign.`,
  },
]
