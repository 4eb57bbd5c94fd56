/*
 * Publishes due posts every minute, in one statement that takes the earliest first and skips rows
 * locked by another transaction, so overlapping runs neither wait for each other nor publish a
 * post twice.
 */
import { Continuation } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'

const BATCH = 200

/** Publishes the scheduled posts whose time has passed. Triggers stamp the time and emit `post.published`. */
export const publishScheduledPosts = defineSchedule({
  name: 'content.publish-scheduled',
  every: 'minute',
  run: async ({ backend }) => {
    const publishedPosts = await backend.database.query(
      `update cms_posts set status = 'published', scheduled_at = null
       where id = any (array(
         select id from cms_posts where status = 'scheduled' and deleted_at is null and scheduled_at <= app.now()
         order by scheduled_at limit ${BATCH} for update skip locked))
       returning id`,
    )
    // A full batch of 200 may have left more behind; 199 or fewer ends the run.
    return publishedPosts.length === BATCH ? new Continuation({ payload: {} }) : undefined
  },
})
