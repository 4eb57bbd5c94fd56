/*
 * Picks the example values for the two sample lines of a blank template file. A select or
 * multiselect with options draws on those; any other field goes by its type, then by its name or
 * label, and last by a fixed pair of texts.
 */
import type { SpecificationField } from '@/services/specifications/specification-records'

type Pair = readonly [string, string]

/**
 * A type listed here wins over the name table, so a number field called "battery" gets 2 and 10,
 * not "5000 mAh". Types without an entry, such as text, go on to the names.
 */
const EXAMPLES_BY_TYPE: Record<string, Pair> = {
  boolean: ['Yes', 'No'],
  number: ['2', '10'],
  currency: ['19.99', '149.00'],
  percentage: ['80', '100'],
  date: ['2026-01-15', '2026-06-30'],
  url: ['https://example.com/product', 'https://example.com/product'],
  email: ['support@example.com', 'support@example.com'],
  phone: ['+1 555 0100', '+1 555 0100'],
  color: ['Black', 'Navy'],
  weight: ['1.2 kg', '450 g'],
  dimensions: ['30 x 20 x 5 cm', '15 x 15 x 15 cm'],
  json: ['{"key":"value"}', '{"key":"value"}'],
}

/** The first row that matches wins. */
const SPEC_EXAMPLES_BY_NAME: [RegExp, Pair][] = [
  [/brand|maker|publisher/, ['Acme', 'North & Co']],
  [/\bmodel\b|model_number|part_number|sku/, ['AX-200', 'AX-350']],
  [/storage_capacity|memory|\bram\b/, ['128 GB', '8 GB']],
  [/storage/, ['Cool, dry place', 'Refrigerate after opening']],
  [/battery|power/, ['5000 mAh', '65 W USB-C']],
  [/display|screen|resolution/, ['6.1-inch, 2532 x 1170', '15.6-inch Full HD']],
  [/connectivity|port/, ['Wi-Fi, Bluetooth', 'USB-C, HDMI']],
  [/ingredient/, ['Water, Glycerin, Aloe Vera', 'Whole Grain Oats, Honey']],
  [/allergen/, ['Gluten, Nuts', 'None']],
  [/net_weight|volume|capacity|size/, ['500 ml', '2 L']],
  [/material|fabric|composition/, ['100% Cotton', 'Aluminium & Glass']],
  [/colou?r|finish/, ['Charcoal', 'Matte White']],
  [/warranty/, ['1 year', '2 years']],
  [/country|origin/, ['United Kingdom', 'Vietnam']],
  [
    /care|instruction|direction|usage|feeding/,
    ['Machine wash cold, hang dry', 'Wipe clean with a damp cloth'],
  ],
  [/warning|caution|hazard/, ['Small parts, not for under 3s', 'Keep away from open flame']],
  [/skills?_developed|develops/, ['Motor Skills, Creativity', 'Problem Solving']],
  [/pieces|count|quantity|pack/, ['1', '250']],
  [/theme|character/, ['Space Explorer', 'Classic']],
  [/feature|spec/, ['Water resistant, lightweight', 'Adjustable, foldable']],
  [/season|occasion/, ['All Season', 'Casual']],
  [/genre|subject|title|author/, ['Fiction', 'Modern Living']],
  [/fitment|compatible|position/, ['Fits 2018-2023 models', 'Front, Universal']],
]

/** Spreadsheets turn "3-5" into a date. */
const SMALL_RANGE = /^\d{1,2}\s*[-/]\s*\d{1,2}$/

/** A field's value on the first or second example line of a blank file. */
export function sampleSpecValue(
  field: Pick<SpecificationField, 'field_name' | 'field_label' | 'field_type' | 'field_options'>,
  index: 0 | 1,
): string {
  // Drops options that look like short ranges: "3-5" goes, "0-100" stays because it has three
  // digits in a row.
  const safe = field.field_options.filter((option) => !SMALL_RANGE.test(option.trim()))
  // When nothing but ranges is left, the full list is used, so that the example is still one of
  // the field's own options.
  const options = safe.length > 0 ? safe : field.field_options
  const [first] = options
  // The second line repeats the first option when there is only one.
  if (first !== undefined && field.field_type === 'select') return options[index] ?? first
  // Line one gets one option and line two gets two, as in "Red" and "Red,Blue", which shows how
  // several choices share a cell.
  if (first !== undefined && field.field_type === 'multiselect') return options.slice(0, index + 1).join(',')

  // Lower case is needed because the patterns are case-sensitive. Table order outranks the name:
  // an early pattern that fits the label beats a later one that fits the name.
  const names = [field.field_name.toLowerCase(), field.field_label.toLowerCase()]
  const pair: Pair = EXAMPLES_BY_TYPE[field.field_type] ??
    SPEC_EXAMPLES_BY_NAME.find(([pattern]) => names.some((name) => pattern.test(name)))?.[1] ?? [
      'Example value',
      'Another example',
    ]
  return pair[index]
}
