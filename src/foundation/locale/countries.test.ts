/*
 * Checks the country lists, the lookup of a currency by country name, and the time-zone list
 * against the real data, so an update of that data can change the counts here.
 */
import { expect, test } from 'vitest'
import { findOptions } from '@/ui/find-options'
import {
  COUNTRY_CODE_OPTIONS,
  COUNTRY_CURRENCY,
  COUNTRY_NAME_OPTIONS,
  currencyForCountryName,
  formatCountryCodes,
} from './countries.ts'
import { FEATURED_TIME_ZONES, TIME_ZONE_OPTIONS } from './time-zones.ts'

test('countries are known by every English name, and their currency is one that a store can choose', () => {
  // The list by name is one shorter, because it leaves out UM.
  expect([COUNTRY_NAME_OPTIONS.length, COUNTRY_CODE_OPTIONS.length]).toEqual([249, 250])
  expect(Object.keys(COUNTRY_CURRENCY)).toHaveLength(243)
  const names = [
    'Kenya',
    'kenya',
    'UNITED KINGDOM',
    'Great Britain',
    'Panama',
    'Zimbabwe',
    'Antarctica',
    'Atlantis',
    '',
  ]
  // Zimbabwe has a currency in the table, but not one in the list for stores; Antarctica has none
  // in the table.
  expect(names.map(currencyForCountryName)).toEqual([
    'KES',
    'KES',
    'GBP',
    'GBP',
    'PAB',
    undefined,
    undefined,
    undefined,
    undefined,
  ])
  expect(formatCountryCodes(['ke', 'CN', 'zz'])).toBe("Kenya, People's Republic of China, zz")
})

test.each([
  ['United St', 'United States of America'],
  ['us', 'United States of America'],
  ['UK', 'United Kingdom'],
  ['Turkey', 'Türkiye'],
  ['India', 'India'],
])('“%s” and Enter choose %s', (typed, country) => {
  // The first result counts: "UK" also begins Ukraine, which sorts before United Kingdom.
  expect(findOptions(COUNTRY_NAME_OPTIONS, typed)[0]?.value).toBe(country)
})

test('a time-zone picker offers every zone once, the featured ones first', () => {
  const zones = TIME_ZONE_OPTIONS.map(({ value }) => value)
  expect(new Set(zones).size).toBe(zones.length)
  expect(TIME_ZONE_OPTIONS.slice(0, 40)).toEqual(FEATURED_TIME_ZONES)
  // Only the label loses its underscore; the value must stay a valid zone name.
  expect(TIME_ZONE_OPTIONS).toContainEqual({ value: 'America/St_Johns', label: 'America/St Johns' })
})
