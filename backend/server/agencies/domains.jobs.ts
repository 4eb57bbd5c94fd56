import { defineSchedule } from '../jobs/schedule.ts'
import { checkDomains } from './domains.ts'

/** A domain that no longer leads here could be anybody's: it must lose the agency's brand and its people's links. */
export const checkDomainsSchedule = defineSchedule({
  name: 'agencies.check-domains',
  every: 'minute',
  run: ({ backend }) => checkDomains(backend),
})
