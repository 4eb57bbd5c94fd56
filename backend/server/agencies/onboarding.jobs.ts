/*
 * Sends one agency onboarding email to a store's owner when it falls due, and has the database
 * look for new onboarding moments every minute. The job reads the email's row afresh together with
 * the store, the agency and the owner, asks whether the owner wants such mail, and composes it in
 * the agency's letterhead with placeholders filled and known links turned into buttons. It then
 * deletes the waiting entry and queues the mail in one transaction, so that entry decides whether
 * a run may queue anything.
 */
import { z } from 'zod'
import { fillPlaceholders } from '../../../src/services/agencies/onboarding-placeholders.ts'
import type { Backend, Mail } from '../backend.ts'
import { defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { queueMail } from '../mail/mail.jobs.ts'
import { buttonHtml, escapeLines, PARAGRAPH, renderMail, withoutDoubleStops } from '../mail/mail-template.ts'
import { pageInStore } from '../mail/page-in-store.ts'
import { supportMailbox } from '../mail/platform-mailbox.ts'
import { unsubscribeLink, wantsMail } from '../mail/unsubscribe.ts'
import { agencySender } from './agency-sender.ts'

const FIRST_QUESTION = 'What should I do next to get my store ready?'

/**
 * `context_keys` is null where the left join finds no active trigger; the other joins are inner
 * ones, so a missing store, owner or active agency gives no row at all.
 */
interface DueEmail {
  agency_id: string
  subject: string
  body: string
  context_keys: string[] | null
  to: string
  owner_name: string | null
  store_id: string
  store_name: string
}

/** No row where the email is to be skipped. */
const DUE_EMAIL = `
  select w.agency_id, e.subject, e.body, t.context_keys, u.email as "to", u.name as owner_name, s.id as store_id,
    s.store_name
  from agency_onboarding_steps e
  join agency_onboarding_workflows w on w.id = e.workflow_id and w.enabled
  join agencies a on a.id = w.agency_id and a.status = 'active'
  join stores s on s.id = $2 and s.agency_id = a.id and s.is_active
  join users u on u.id = s.owner_id
  left join agency_onboarding_triggers t on t.key = w.trigger_key and t.active
  where e.id = $1 and e.enabled
    and not exists (select from app.store_milestones m where m.store_id = $2 and m.ends_condition = e.send_if)`

/** Escapes a paragraph and makes its addresses links, or buttons where they have a label. */
const withButton = (paragraph: string, buttonOf: (url: string) => string | undefined) =>
  paragraph
    .split(/(https?:\/\/[^\s<>"]*[^\s<>".,;:!?)])/)
    .map((piece, at) =>
      at % 2
        ? (buttonOf(piece) ?? `<a href="${escapeLines(piece)}">${escapeLines(piece)}</a>`)
        : escapeLines(piece),
    )
    .join('')

async function compose(backend: Backend, due: DueEmail): Promise<Mail> {
  const { origin, letterhead } = await agencySender(backend, due.agency_id)
  const context = {
    brand_name: letterhead.from,
    support_email: letterhead.replyTo ?? null,
    // Whoever joined by an invitation was never asked for a name.
    owner_name: due.owner_name || due.store_name,
    store_name: due.store_name,
  }
  // The trigger's keys decide which facts the text may name. With `['store_name']` the brand gets
  // no value here, and with null keys just the two links do.
  const values = new Map([
    ...Object.entries(context).filter(([name]) => due.context_keys?.includes(name)),
    ['app_link', `${origin}${pageInStore(due.store_id, '/dashboard')}`],
    [
      'assistant_link',
      `${origin}${pageInStore(due.store_id, `/dashboard?assistant=${encodeURIComponent(FIRST_QUESTION)}`)}`,
    ],
  ])
  const labels = { app_link: 'Open your store', assistant_link: 'Ask the assistant' }
  const buttons = new Map(
    Object.entries(labels).map(([name, label]) => {
      // Keyed by the whole address, because `withButton` sees the text after its placeholders are
      // filled and can tell these links from others by the address alone.
      const url = values.get(name) ?? ''
      return [
        url,
        `<span style="display:block;padding-top:8px">${buttonHtml({ label, url }, letterhead.accent)}</span>`,
      ]
    }),
  )
  // Filled before it is split, so a blank line inside a value starts a new paragraph too.
  const paragraphs = withoutDoubleStops(fillPlaceholders(due.body, values)).split(/\n\s*\n/)
  const unsubscribeUrl = await unsubscribeLink(backend, due.to, 'onboarding', origin)
  return renderMail({
    // The welcome email asks for replies, also while the agency has no support address.
    replyTo: await supportMailbox(backend),
    ...letterhead,
    to: due.to,
    subject: fillPlaceholders(due.subject, values),
    text: [...paragraphs, `Unsubscribe from these emails: ${unsubscribeUrl}`],
    textHtml: [
      ...paragraphs.map((one) => withButton(one, (url) => buttons.get(url))),
      `<small><a href="${escapeLines(unsubscribeUrl)}">Unsubscribe</a></small>`,
    ]
      .map((html) => `<p style="${PARAGRAPH}">${html}</p>`)
      .join(''),
  })
}

/** Pauses, the condition and the merchant's wish all count as they stand when the email is due. */
export const onboardingEmailJob = defineJob({
  name: 'agencies.onboarding-email',
  payload: z.object({ stepId: z.string(), storeId: z.string() }),
  async run({ stepId, storeId }, { backend }) {
    const [due] = await backend.database.query<DueEmail>(DUE_EMAIL, [stepId, storeId])
    // Left without a mail when the query gives no row or the owner does not want this kind; the
    // step below still runs then.
    const mail = due && (await wantsMail(backend, due.to, 'onboarding')) && (await compose(backend, due))
    await backend.database.transaction(async (inside) => {
      // Deletes the entry even when there is no mail, so a skipped email does not stay waiting. A
      // second run for the same step and store gets no row back and queues nothing, and a failed
      // queueing rolls the deletion back.
      const waitingSteps = await inside.query(
        'delete from app.onboarding_emails where step_id = $1 and store_id = $2 returning step_id',
        [stepId, storeId],
      )
      if (mail && waitingSteps.length) await queueMail(inside, mail)
    })
  },
})

export const onboardingMoments = defineSchedule({
  name: 'agencies.onboarding-moments',
  every: 'minute',
  async run({ backend }) {
    await backend.database.query('select app.notice_onboarding_moments()')
  },
})
