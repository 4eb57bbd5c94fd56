import type { Backend } from '../backend.ts'

/** Mails the operators who can mend a lasting trouble, once a day. */
export const tellOperatorsDaily = (
  { database }: Backend,
  capability: string,
  trouble: string,
  letter: { subject: string; text: string[] },
) =>
  database.query(
    `select app.mail_operators($1, $2::text::jsonb) where auth.attempt($3, 1, interval '1 day') = 0`,
    [capability, JSON.stringify(letter), trouble],
  )
