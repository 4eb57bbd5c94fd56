/*
 * Gives the assistant a read-only view of a store's advertising on one platform. A run checks the
 * caller's permissions, reads the change log and the rules from the database, and then asks the ad
 * platform for its campaigns. Only that last part may fail softly: its place is then taken by a
 * reason, and the rest of the answer stands.
 */
import * as z from 'zod'
import { openAdAccount } from '../ads/open-account.ts'
import { listRules, readAutonomous } from '../ads/rules.ts'
import { HttpError } from '../edge-function.ts'
import { defineTool, type Inquiry, queryAsCaller } from './tool.ts'

const permissions = ['view_integrations', 'manage_integrations', 'manage_settings']
type Platform = 'google' | 'meta'

/** Without a connected account, or while the platform is down, the rules and limits are still worth an answer. */
async function readCampaigns(store: Inquiry, platform: Platform) {
  try {
    const account = await openAdAccount(store, platform)
    // At most 50 campaigns are passed on, without their ids. The daily budgets of a campaign are
    // added up: 10 and 15 become 25, and a campaign without budgets gets 0.
    return {
      currency: await account.currency(),
      campaigns: (await account.campaigns()).slice(0, 50).map(({ id: _, budgets, ...campaign }) => ({
        ...campaign,
        dailyBudget: budgets.reduce((sum, { daily }) => sum + daily, 0),
      })),
    }
  } catch (error) {
    // Only an HttpError has a message meant for the reader; anything else is a programming or
    // database error and goes on up.
    if (!(error instanceof HttpError)) throw error
    return { campaigns: null, reason: error.message }
  }
}

export const advertisingTool = defineTool({
  name: 'read_advertising',
  description:
    'The campaigns of the connected ad account with their spend and sales value of the last 30 days, the automatic rules, the limits in USD, and what the rules changed or held back lately.',
  permissions,
  returnsStoreText: true,
  input: z.object({ platform: z.enum(['google', 'meta']) }),
  async run({ platform }, inquiry) {
    // The array turns into a comma-separated list inside the braces, which is a Postgres array
    // literal. This must run first, since the next query doesn't run as the caller.
    await queryAsCaller(inquiry, `select app.require($1, variadic '{${permissions}}'::text[])`)
    const changes = await inquiry.backend.database.query(
      `select created_at::date::text as day, kind, summary, status from ads_write_log
       where store_id = $1 and provider = $2 order by created_at desc limit 30`,
      [inquiry.storeId, platform],
    )
    const rules = await listRules(inquiry, platform)
    inquiry.citations.push({ source: 'advertising' })
    return {
      ...(await readCampaigns(inquiry, platform)),
      rules: rules.map(({ template_key, enabled }) => ({ template_key, enabled })),
      limits: await readAutonomous(inquiry, platform),
      changes,
    }
  },
})
