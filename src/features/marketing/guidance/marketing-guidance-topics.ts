/** In a body, a line that starts with "•" is a bullet and any other a paragraph. */
export const MARKETING_GUIDANCE_TOPICS = [
  {
    id: 'campaign-vs-promo',
    title: 'Campaigns vs. Promotions vs. Dynamic Pricing',
    body: `Three tools change what a shopper pays, and each has its own job.
• A promotion is the offer that a shopper claims at checkout: a percentage, a fixed amount, a bundle or buy one, get one. It has its own eligibility rules and counts its uses. It applies at the till: the built-in storefront shows no promotions.
• A campaign is the back-office initiative around an offer: its budget, dates, audience and channels, and the reach and return it achieves. It is never shown to shoppers or listed on the storefront.
• A dynamic pricing rule quietly changes the displayed price while its condition holds. Nobody claims it.
Rule of thumb: use a promotion when shoppers should see an offer, a campaign when you want to budget and measure a push, and dynamic pricing when the price itself should move.`,
  },
  {
    id: 'budget-types',
    title: 'Campaign budget types (prepaid vs. immediate)',
    body: `Every campaign has a budget, and you choose when it reaches your books.
• Prepaid books the whole budget upfront to your prepaid expenses account, and each discount reduces what the campaign has left. Choose it for a spend you have committed to.
• Immediate books nothing upfront: the cost is recorded as discounts are given. Choose it to pay as you go.
Either way, spend is tracked against the budget, and the discount stops when the budget no longer covers it.`,
  },
  {
    id: 'discount-math',
    title: "How a promotion's discount is calculated",
    body: `The server works out the discount for the exact cart, and its answer is final.
• Eligibility comes first: the minimum purchase, the required products and the time window.
• Percentage and fixed-amount promotions reduce the cart total.
• Bundle and buy-one-get-one promotions are judged on the products in the cart.
A promotion that does not qualify gives no discount.`,
  },
  {
    id: 'promo-types',
    title: 'Promotion types (percentage, fixed, bundle, BOGO)',
    body: `• Percentage: a share off the cart. 15% off a cart of 200 saves 30.
• Fixed amount: a set amount off, such as 50 off a cart of 200. It never takes the price below zero.
• Bundle: products sold together at a combined price. The saving is the difference from buying them separately: two items at 60 each, bundled for 100, save 20.
• Buy one, get one (BOGO): buying the required products adds free units of the products you chose, such as a third bag of coffee to two. The till gives them once a sale, and only on top of the same product in the cart, which is paid for. For a free mug with two bags of coffee, make a bundle of them and enter 0 as the price of the mug.`,
  },
  {
    id: 'time-restrictions',
    title: 'Scheduling a promotion (dates, times, days)',
    body: `A promotion applies only from its start date to its end date, both included, and only while its status is Active. A Scheduled one becomes active on its start date. Time restrictions narrow that further:
• Times of day, such as 17:00 to 19:00 for a happy hour. The window has to end on the day it starts.
• Days of the week, such as weekends only. Leave all days unticked for every day.
Outside those times the promotion simply does not apply.`,
  },
  {
    id: 'banner-mobile',
    title: 'Promotion banners (desktop + optional mobile)',
    body: `• The banner image is the default, for desktop and wherever no mobile banner is set.
• The mobile banner is optional, for small screens.
Upload both in the promotion editor; they are kept once you save the promotion. The built-in storefront shows no promotions, and so no banners.`,
  },
  {
    id: 'klaviyo-newsletter',
    title: 'Newsletter subscribers & Klaviyo',
    body: `An owner or administrator connects Klaviyo under Integrations, then Marketing. From then on:
• Newsletter subscribers in the content area reach the Klaviyo list you chose, as subscribed profiles.
• Your store's orders, customers, abandoned carts and wishlists flow to Klaviyo as events.
The built-in storefront has no newsletter sign-up: collect subscribers with Klaviyo's own forms.`,
  },
]
