import { defineSchedule } from '../jobs/schedule.ts'

/** The six months run from the filing, so that a mistake can be undone however old the message is. */
export const deleteOldSpam = defineSchedule({
  name: 'contact.delete-spam',
  every: 'day',
  run: ({ backend }) =>
    backend.database.query(
      `delete from contact_submissions where spam_since < app.now() - interval '6 months'`,
    ),
})
