/** A question that the marketing page offers to put to the assistant. */
export interface CampaignAssistantPrompt {
  /**
   * The short wording that stands for the question; the assistant's instructions are in the text.
   */
  label: string
  text: string
}

/**
 * Each text is complete as it stands, with no placeholders to fill, and names the data to go by,
 * such as past purchases. Keep that when adding one, as nothing here supplies further context.
 */
export const CAMPAIGN_ASSISTANT_PROMPTS: CampaignAssistantPrompt[] = [
  {
    label: 'What should I send?',
    text: 'Look at my customers and what they have bought. Which campaign is worth sending right now? Tell me who it should go to and why before you write it.',
  },
  {
    label: 'Win back quiet customers',
    text: 'Which of my customers have gone quiet, and what would bring them back? Draft a campaign aimed at them, built around the products they used to buy.',
  },
  {
    label: 'Announce something new',
    text: 'Write a campaign that announces my newest products to the customers most likely to care, judging by what they have bought before.',
  },
]

/**
 * The same shape as the campaign questions, kept as a separate list for promotions. The texts ask
 * for advice, a draft or a plan, and the loyalty one says outright that nothing may be issued yet.
 */
export const PROMOTION_ASSISTANT_PROMPTS: CampaignAssistantPrompt[] = [
  {
    label: 'What should I run?',
    text: 'Look at my margins, my stock and what really sells. Which promotion is worth running right now? Tell me why and what it would cost me before you draft it.',
  },
  {
    label: 'Shift slow stock',
    text: 'Which products have stopped selling but still have enough margin to discount? Draft a promotion for them and leave out anything that would sell at a loss.',
  },
  {
    label: 'Reward loyal customers',
    text: 'Who are my best repeat customers, and what would be a sensible reward for them? Prepare it for my approval and don’t issue anything yet.',
  },
  {
    label: 'Plan a seasonal offer',
    text: 'Help me plan a promotion for the coming season: what to discount, by how much and when it should start and end, based on what my store sells.',
  },
]
