/*
 * Sends each sample message through the database function for contact messages, one after the
 * other.
 */
import type { Demo } from '../demo-context.ts'

/**
 * Each entry lists the function's five arguments in order; the last is a topic, or null for none.
 */
const MESSAGES = [
  [
    'Wanjiru Kamau',
    'wanjiru@demo.test',
    'Moving three shops over',
    'We run three shops on another till. Can we bring our products and customers with us?',
    'migration',
  ],
  ['Tom Becker', 'tom@demo.test', 'Receipt printers', 'Which receipt printers work with a tablet?', null],
]

/** Two messages from the public contact form. */
export default async function writeToPlatform({ backend }: Demo): Promise<void> {
  for (const message of MESSAGES) {
    await backend.database.query('select submit_contact_message($1, $2, $3, $4, $5)', message)
  }
}
