import type { Backend } from '../backend.ts'

interface Letter {
  subject: string
  text: string[]
  button?: { label: string; url: string }
}

/** Mails the operators who can mend a lasting trouble, once a day. */
export const tellOperatorsDaily = (
  { database }: Backend,
  capability: string,
  trouble: string,
  letter: Letter,
) =>
  database.query(
    `select app.mail_operators($1, $2::text::jsonb) where auth.attempt($3, 1, interval '1 day') = 0`,
    [capability, JSON.stringify(letter), trouble],
  )

/** The same for those who look after the integrations of a store's agency. */
export const tellAgencyDaily = ({ database }: Backend, storeId: string, trouble: string, letter: Letter) =>
  database.query(
    `select app.mail_agency(agency_id, 'integrations', $2::text::jsonb) from stores
     where id = $1 and auth.attempt($3 || agency_id, 1, interval '1 day') = 0`,
    [storeId, JSON.stringify(letter), `${trouble} of agency `],
  )

/** The same for a store itself. */
export const tellMerchantDaily = ({ database }: Backend, storeId: string, trouble: string, letter: Letter) =>
  database.query(
    `select app.queue_mail($2::text::jsonb || jsonb_build_object('to', (app.merchant_contact($1)).email), store => $1)
     where auth.attempt($3 || $1::uuid, 1, interval '1 day') = 0`,
    [storeId, JSON.stringify(letter), `${trouble} of `],
  )
