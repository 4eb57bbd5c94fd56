/*
 * Runs the syncing of sales channels in the background. Hourly sweeps pick the channels that are
 * due and queue their work; a push or a review then advances one step per run and returns a
 * `Continuation` while more is left. A push ends by calling `app.finish_channel_sync` with null or
 * a failure message. Lost connections take a channel out of later sweeps, and an outage that
 * outlasts the attempts leads to one more start an hour later.
 */
import * as z from 'zod'
import type { ChannelProvider } from '../../../src/services/integrations/sales-channels.ts'
import { HttpError } from '../edge-function.ts'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { NotConnected } from '../oauth/connection.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { readChannel } from './channel.ts'
import { advancePush } from './push.ts'
import { reviewPage } from './review.ts'

/** A channel that was out of reach shows old prices, and its next turn may be a day away. */
const RETRY_MINUTES = 60

export const retryJob = defineJob({
  name: 'channels.retry',
  payload: z.object({ channelId: z.string() }),
  // The conditions are checked when the job runs, not when it is queued: within the hour the
  // channel may have been switched off, disconnected or synced with success.
  run: ({ channelId }, { backend }) =>
    backend.database.query(
      `select app.start_channel_sync(id, 'schedule') from sales_channels
       where id = $1 and status = 'connected' and is_enabled and last_sync_status = 'failed'`,
      [channelId],
    ),
})

/** Queued by `app.start_channel_sync`. */
export const pushJob = defineJob({
  name: 'channels.push',
  attempts: 5,
  payload: z.object({ channelId: z.string(), runId: z.string(), after: z.string().optional() }),
  async run(run, { backend, now, isLastAttempt }) {
    const [row] = await backend.database.query<{ store_id: string; provider: ChannelProvider }>(
      'select store_id, provider from sales_channels where id = $1',
      [run.channelId],
    )
    // The channel was deleted after the push was queued, so there is no run to finish.
    if (!row) return null
    const finish = (failure: string | null) =>
      backend.database.query('select app.finish_channel_sync($1, $2, $3)', [
        run.channelId,
        run.runId,
        failure,
      ])
    try {
      // Settings are read anew for each step, so a change made during a long push applies from the
      // next step on.
      const step = await advancePush(await readChannel(backend, row.store_id, row.provider), run)
      return step
        ? new Continuation({ payload: step.run, afterSeconds: step.afterSeconds })
        : await finish(null)
    } catch (error) {
      // Anything but an `HttpError` is unexpected. The run stays open while attempts remain, and
      // the last one closes it with a general message, so that internal details don't reach the
      // store.
      if (!(error instanceof HttpError)) {
        if (isLastAttempt) await finish('The sync failed unexpectedly.')
        throw error
      }
      if (error instanceof ProviderError && error.isTemporary) {
        // Thrown before `finish`, so the run remains open for the next attempt.
        if (!isLastAttempt) throw error
        const runAt = new Date(now.getTime() + RETRY_MINUTES * 60_000)
        await retryJob.enqueue(
          backend.database,
          { channelId: run.channelId },
          { runAt, key: run.channelId, storeId: row.store_id },
        )
      }
      // The sweeps and the retry ask for status 'connected', so 'error' stops them. The condition
      // keeps a channel that was disconnected meanwhile from being overwritten.
      if (error instanceof NotConnected) {
        await backend.database.query(
          `update sales_channels set status = 'error' where id = $1 and status = 'connected'`,
          [run.channelId],
        )
      }
      // Returning rather than throwing ends the job here: a failure such as a refusal is not worth
      // another attempt.
      return finish(error.message)
    }
  },
})

/** Channels go on judging products for days after a push. */
export const reviewJob = defineJob({
  name: 'channels.review',
  attempts: 3,
  payload: z.object({ provider: z.enum(['google', 'meta']), cursor: z.string().optional() }),
  async run({ provider, cursor }, { backend, storeId }) {
    if (!storeId) return null
    try {
      const next = await reviewPage(await readChannel(backend, storeId, provider), cursor)
      return next ? new Continuation({ payload: { provider, cursor: next } }) : null
    } catch (error) {
      // The next push says so.
      if (error instanceof NotConnected) return null
      throw error
    }
  },
})

export const reviewSweep = defineSchedule({
  name: 'channels.reviews',
  every: 'hour',
  // A channel that never synced has nothing to judge yet. The two providers match the ones that
  // the payload of `reviewJob` accepts.
  run: ({ backend }) =>
    backend.database.query(
      `select app.enqueue('channels.review', jsonb_build_object('provider', c.provider), key => c.id::text, store => c.store_id)
       from sales_channels c join stores s on s.id = c.store_id
       where s.is_active and c.environment = 'production' and c.status = 'connected' and c.is_enabled
         and c.provider in ('google', 'meta') and c.last_sync_at is not null`,
    ),
})

/**
 * The slack keeps a push that began just after the hour from slipping an hour each time. A closed store is pushed until
 * nothing of it is listed where shoppers would follow the link to it.
 */
export const channelSweep = defineSchedule({
  name: 'channels.sweep',
  every: 'hour',
  // With 24 hours between pushes, a channel is due after 23 hours 50 minutes. One last synced at
  // 10:03 is thus taken by the 10:00 sweep of the next day, and not an hour later. A time more
  // than an hour ahead also counts as due, so a wrong one can't block the channel. Channels with a
  // push still in the queue are passed over.
  run: ({ backend }) =>
    backend.database.query(
      `select app.start_channel_sync(c.id, 'schedule') from sales_channels c join stores s on s.id = c.store_id
       where c.environment = 'production' and c.status = 'connected' and c.is_enabled
         and not exists (select from app.jobs where name = 'channels.push' and key = c.id::text)
         and case when s.is_active then c.last_sync_at is null
             or c.last_sync_at not between app.now() - make_interval(hours => coalesce(c.sync_frequency_hours, 24), mins => -10)
               and app.now() + interval '1 hour'
           else c.provider in ('google', 'meta') and exists (select from channel_item_status where channel_id = c.id) end`,
    ),
})
