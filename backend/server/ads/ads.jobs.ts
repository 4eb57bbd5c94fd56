/*
 * Does the background work of connected ad accounts: rules and conversion uploads are queued every
 * hour, digests every day. The sweeps run `ENQUEUE` with a job's name, which queues that job for
 * the connected accounts; `accountJob` then opens the account and passes it to the job's own work.
 * Accounts are opened when the job runs, so a connection that ended in the meantime is noticed
 * there.
 */
import * as z from 'zod'
import { getCurrencySymbol } from '../../../src/foundation/money/currencies.ts'
import { formatMoney } from '../../../src/foundation/money/money.ts'
import { HttpError } from '../edge-function.ts'
import { defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { NotConnected, tellRefused } from '../oauth/connection.ts'
import { isRefusedAccount } from '../providers/provider-error.ts'
import type { AdAccount, AdStore } from './ad-account.ts'
import { readAdSettings } from './ad-settings.ts'
import { reportToGoogle, reportToMeta } from './conversions.ts'
import { measureExperiments } from './experiments.ts'
import { openAdAccount } from './open-account.ts'
import { runRules } from './runner.ts'

/**
 * A store connected to both providers gives two rows and so gets two jobs, told apart by the
 * provider in their key.
 */
const ACCOUNTS = `select store_id, 'google' as provider from google_ads_settings where ads_connected and customer_id is not null
  union all select store_id, 'meta' from meta_ads_settings where connected and ad_account_id is not null`

/** The campaigns of a closed store go on spending, so its rules still run: see `runRules`. */
const ENQUEUE = `select app.enqueue($1, jsonb_build_object('storeId', a.store_id, 'provider', a.provider),
    key => a.provider || a.store_id, store => a.store_id)
  from (${ACCOUNTS}) a join stores s on s.id = a.store_id and (s.is_active or $1 = 'ads.rules')`

const accountJob = (name: string, work: (account: AdAccount) => Promise<unknown>) =>
  defineJob({
    name,
    attempts: 3,
    payload: z.object({ storeId: z.string(), provider: z.enum(['google', 'meta']) }),
    async run({ storeId, provider }, { backend }) {
      const store: AdStore = { backend, storeId }
      try {
        await work(await openAdAccount(store, provider))
      } catch (error) {
        // An account that was disconnected after the job was queued ends it quietly, since trying
        // again would change nothing. Other errors go on and use up the attempts.
        if (!(error instanceof NotConnected)) throw error
      }
    },
  })

export const rulesJob = accountJob('ads.rules', async (account) => {
  await runRules(account).catch(async (error: unknown) => {
    // The cap isn't kept meanwhile: only the merchant can give the sign-in its rights back or, where the platform or their
    // agency is refused or has no app any more, pause the campaigns.
    const isWithdrawn = error instanceof HttpError && error.code === 'provider_not_configured'
    // The cause is looked at too, for a refusal wrapped in another error. `Object` keeps that
    // lookup from failing when null or undefined was thrown.
    if (isWithdrawn || isRefusedAccount(error) || isRefusedAccount(Object(error).cause))
      await tellRefused(account.backend, account.storeId, `${account.provider}-ads`)
    // Thrown on so that the job still counts as failed after the merchant is told.
    throw error
  })
  // Reached only when the rules went through, as a failure above has already left the job.
  if (account.provider === 'google') await measureExperiments(account)
})

export const conversionsJob = accountJob('ads.conversions', async (account) => {
  if (account.provider === 'meta') {
    const { pixel_id } = await readAdSettings(account, 'meta')
    return pixel_id && reportToMeta(account, pixel_id)
  }
  // Online and in-store sales are reported one after the other, each only if its own action id is
  // set. If the first report fails, the second isn't begun.
  const { online_action_id, in_store_action_id } = await readAdSettings(account, 'google')
  if (online_action_id) await reportToGoogle(account, false, online_action_id)
  return in_store_action_id && reportToGoogle(account, true, in_store_action_id)
})

export const digestJob = accountJob('ads.digest', async (account) => {
  const code = await account.currency()
  const money = (amount: number) => formatMoney(amount, { code, symbol: getCurrencySymbol(code) })
  const lines = (await account.campaigns())
    .filter(({ spend }) => spend > 0)
    .map(({ name, spend, value }) => `${name}: ${money(spend)} spent, ${money(value)} in sales`)
  const letter = {
    subject: `Your ${account.provider === 'google' ? 'Google' : 'Meta'} Ads digest`,
    text: lines.length ? ['The last 30 days:', lines.join('\n')] : ['Nothing was spent in the last 30 days.'],
    button: { label: 'Open the campaigns', url: `/integrations?section=${account.provider}-ads` },
  }
  // The mail goes to the store's address or, where that is null or empty, to its owner's.
  await account.backend.database.query(
    `select app.queue_mail($2::text::jsonb || jsonb_build_object('to', coalesce(nullif(s.email, ''), u.email)),
       store => s.id)
     from stores s left join users u on u.id = s.owner_id where s.id = $1`,
    [account.storeId, JSON.stringify(letter)],
  )
})

export const adsSweep = defineSchedule({
  name: 'ads.sweep',
  every: 'hour',
  async run({ backend }) {
    // The digest has its own sweep, because it goes out daily and only where a rule asks for it.
    for (const { name } of [rulesJob, conversionsJob]) await backend.database.query(ENQUEUE, [name])
  },
})

export const digestSweep = defineSchedule({
  name: 'ads.digests',
  every: 'day',
  at: '06:00',
  // `ENQUEUE` ends in a join condition, so a `where` can be put after it; keep that in mind when
  // changing its end.
  run: ({ backend }) =>
    backend.database.query(
      `${ENQUEUE} where exists (select from ads_automation_rules r
         where r.store_id = a.store_id and r.provider = a.provider and r.enabled and r.template_key = 'daily_digest')`,
      [digestJob.name],
    ),
})
