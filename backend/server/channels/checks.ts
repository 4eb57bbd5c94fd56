/*
 * Turns what is wrong with an item or with a channel's settings into the error entries that are
 * shown to the store. Item faults arrive already found and are merely worded here, while settings
 * are tested here against a list of rules.
 */
import type { ChannelItemError } from '../../../src/services/integrations/sales-channels.ts'
import { type Channel, type Item, isCurrencyCode } from './channel.ts'

const FAULT_MESSAGES = {
  description: 'Description is required',
  brand: 'Brand is required',
  image: 'An image is required',
  gtin: 'A GTIN of 8, 12, 13 or 14 digits is required',
}

/**
 * The channel's own name for the image replaces the field alone; the message is still looked up by
 * the fault.
 */
export const faultsOf = ({ faults }: Item, imageField: string): ChannelItemError[] =>
  faults.map((fault) => ({
    code: 'required',
    field: fault === 'image' ? imageField : fault,
    message: FAULT_MESSAGES[fault],
  }))

/** The settings that keep the whole catalogue off the channel. */
export function configErrorsOf(channel: Channel): ChannelItemError[] {
  // The two currency rules can't both fail: a malformed code passes the second, so "US" gives one
  // error, as does "JPY" without a rate.
  const rules: [field: string, isMet: boolean, message: string][] = [
    ['target_currency', isCurrencyCode(channel.currency), 'Set a 3-letter currency code, such as USD'],
    [
      'target_currency',
      channel.rate !== null || !isCurrencyCode(channel.currency),
      `Add ${channel.currency} and its exchange rate to the store's currencies, or leave the currency blank`,
    ],
  ]
  if (channel.provider === 'google') {
    rules.push(
      [
        'feed_label',
        /^[A-Z0-9_-]{1,20}$/.test(channel.feedLabel),
        'Set the target country or market, such as US',
      ],
      ['content_language', /^[a-z]{2}$/.test(channel.contentLanguage), 'Set a 2-letter language, such as en'],
      [
        'data_source_id',
        /^\d*$/.test(channel.dataSourceId),
        "Set the data source's number, or leave it blank",
      ],
    )
  }
  return rules.filter(([, isMet]) => !isMet).map(([field, , message]) => ({ code: 'config', field, message }))
}
