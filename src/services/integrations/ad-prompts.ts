/**
 * Builds the wording that a merchant sends to an assistant about advertising. A chosen goal is
 * turned into a phrase, a promotion is quoted by name, and the free description is closed like a
 * sentence. Both composing functions hand their pieces to one joining helper, which drops those
 * that are blank and ends with an instruction on looking things up. The starter tables hold ready
 * questions, and those for campaigns are functions because the platform's name goes into them.
 */
export const AD_GOAL_PHRASES = {
  maximize_profit: 'focus on the products that actually make me money',
  acquire_new_customers: 'focus on reaching people who have not bought from me before',
  sell_aging_inventory: 'focus on shifting stock that has stopped moving',
  seasonal_push: 'build it around the season we are heading into',
  grow_revenue: 'focus on growing revenue overall',
}
/**
 * Derived from the keys above, so a goal without a phrase cannot be passed to the composers.
 */
export type AdGoal = keyof typeof AD_GOAL_PHRASES

/**
 * An array is not checked for completeness: a goal added to the phrases compiles without an entry
 * here, and has to be added by hand to be listed.
 */
export const AD_GOALS: { value: AdGoal; label: string }[] = [
  { value: 'maximize_profit', label: 'Maximize profit' },
  { value: 'acquire_new_customers', label: 'Acquire new customers' },
  { value: 'sell_aging_inventory', label: 'Sell aging inventory' },
  { value: 'seasonal_push', label: 'Seasonal push' },
  { value: 'grow_revenue', label: 'Grow revenue' },
]

/**
 * The keys are typed as plain strings, so a misspelt one is no compile error. Call the entry with
 * a platform name to get the finished text, which can then serve as the starter of
 * composeAdStarterPrompt.
 */
export const AD_CAMPAIGN_STARTERS: Record<string, (platform: string) => string> = {
  'What should I advertise?': (platform) =>
    `Look at my sales, slow stock, stock levels and running promotions, and tell me what is worth advertising on ${platform} right now. Explain your reasoning before you draft anything.`,
  'Is it worth spending?': (platform) =>
    `Would advertising on ${platform} pay for my store right now, and roughly what would a test cost? If the answer is "not yet", say so plainly.`,
  'Advertise a promotion': (platform) =>
    `Draft a ${platform} campaign around my running promotion, with its real discount and end date.`,
  'Shift slow stock': (platform) =>
    `Draft a ${platform} campaign for products that stopped selling but still have a sound margin. Leave out those I should discount or discontinue.`,
  'Win back customers': (platform) =>
    `Draft a ${platform} campaign aimed at past buyers, built around what my repeat customers buy.`,
  'Test two versions': (platform) =>
    `Draft a ${platform} campaign with two clearly different versions of the copy, set up as an experiment.`,
}

export const AD_AUTOMATION_STARTERS = {
  'Which rules suit my store?':
    'Going by my stock, margins and sell-outs, which advertising rules are worth turning on, and what would each have done over the last month?',
  'Set my limits':
    'Suggest a monthly advertising cap, a point above which I am asked first, and a margin floor, based on what I really spend and earn.',
  'Is autonomous safe for me?':
    'Should I let my advertising run autonomously yet, and what should I have in place first?',
  'Explain what changed': 'What did my advertising rules do recently, why, and should I adjust them?',
}

/**
 * What both composers accept. The goal and promotion may be missing, and the description may be
 * blank; each then leaves no trace in the text.
 */
interface Wishes {
  goal?: AdGoal
  promotionName?: string
  description: string
  search: boolean
}

const sentence = (beginning: string, text: string) =>
  text.trim() && `${beginning} ${text.trim()}${/[.!?]$/.test(text.trim()) ? '' : '.'}`

function prompt(search: boolean, sentences: (string | undefined)[]) {
  // One of the two instructions is always present, so the assistant is told either to look up
  // guidance or not to.
  const lookUp = search
    ? 'Check the platform’s current advertising guidance before you answer.'
    : 'No need to look anything up — use what you already know.'
  // Undefined and empty pieces go before joining, so no double spaces arise from what was left
  // out.
  return [...sentences, lookUp].filter(Boolean).join(' ')
}

export const composeAdStarterPrompt = (
  starter: string,
  { goal, promotionName, description, search }: Wishes,
) =>
  prompt(search, [
    starter,
    goal && `My goal is to ${AD_GOAL_PHRASES[goal]}.`,
    promotionName && `Feature my "${promotionName}" promotion.`,
    sentence('What I want to advertise:', description),
  ])

/**
 * Unlike the starter version, this one writes its own opening request, and the provider, promotion
 * and goal become parts of that one sentence.
 */
export function composeAdCampaignPrompt({
  goal,
  promotionName,
  provider,
  ...wishes
}: Wishes & { provider?: string }) {
  // The order matters, as the parts are read as one sentence. With provider "Google" and goal
  // grow_revenue it gives "Draft an advertising campaign for me on Google — focus on growing
  // revenue overall."
  const openingParts = [
    'Draft an advertising campaign for me',
    provider && `on ${provider}`,
    promotionName && `featuring my "${promotionName}" promotion`,
    goal && `— ${AD_GOAL_PHRASES[goal]}`,
  ]
  return prompt(wishes.search, [
    `${openingParts.filter(Boolean).join(' ')}.`,
    sentence('Here is what I want to advertise:', wishes.description),
    'Use what is actually selling and what I have in stock, and tell me if it is worth comparing a couple of versions.',
  ])
}
