/*
 * Checks drafted ad texts in two steps: `variantSchema` bounds their number and length, and
 * `policyFaultOf` quotes the first forbidden phrase, or gives undefined.
 */
import * as z from 'zod'

const lines = z.array(z.string().trim().min(1).max(300)).min(1).max(15)
export const variantSchema = z.object({
  label: z.string().min(1).max(40),
  headlines: lines,
  descriptions: lines,
})

/** Claims and punctuation that both platforms disapprove. */
const FORBIDDEN =
  /\b(?:miracle cure|cures? (?:cancer|diabetes)|guaranteed (?:cure|income|weight loss)|get rich|counterfeit|knock-?offs?|click here)\b|[!?]{2,}/i

export function policyFaultOf(variants: z.infer<typeof variantSchema>[]): string | undefined {
  // The newline keeps a phrase from matching across two texts, as the pattern has plain spaces.
  const bannedPhrase = variants
    .flatMap(({ headlines, descriptions }) => [...headlines, ...descriptions])
    .join('\n')
    .match(FORBIDDEN)
  return bannedPhrase ? `“${bannedPhrase[0]}” is against advertising policy.` : undefined
}
