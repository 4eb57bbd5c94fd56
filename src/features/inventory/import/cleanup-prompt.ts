/*
 * Provides the texts that ask a language model to correct import rows that failed validation. The
 * system prompt sets the rules and the form of the reply, and buildCleanupPrompt writes the data
 * those rules refer to: target fields, valid names, examples and the rows with their issues. Row
 * numbers tie it all together: they select a row's issues and are to come back in each correction,
 * so the batch and the issues must number rows alike.
 */
import type { ImportDataType } from './columns/target-fields'

/**
 * The wording also defines the data format of the reply. The property names and the actions
 * "fixed" and "flagged" appear in both the rules and the sample, so change them together, along
 * with whatever reads the reply.
 */
export const IMPORT_CLEANUP_SYSTEM_PROMPT = `You are a data clean-up assistant of a product catalogue import tool. You receive a small batch of import rows that FAILED validation, the import structure (the target fields, which of them are required, the valid category and subcategory names, a few clean example rows) and the validation issues of each row.

YOUR JOB: propose a correction for each problematic cell. Be conservative: correct only what the issues identify or what is clearly wrong, and invent nothing that you cannot infer from the row.

ACTIONS
- "fixed": you are confident that the corrected value is right. Examples: a number written with a thousands separator becomes a plain decimal; a misspelt category becomes the exact valid name; a missing required value can be derived from the row.
- "flagged": something is wrong, but you are not confident, or a person must verify it. Examples: an ambiguous category, a value that you can only guess. Still put your best suggestion into "corrected" and give a clear reason.

RULES
- A correction of category_id or subcategory_id must be an exact string from the lists of valid names.
- A category that is a typo of a valid name is "fixed".
- A category that is not a typo and not in the list is replaced by the single best-fitting valid category, inferred from the product name, the description and the other data of the row, as "flagged", with a reason that names what you inferred it from. Use null for "corrected" only when the row gives no signal at all: a confident best guess is better than no match.
- Return numeric fields as a plain decimal text, without currency symbols, thousands separators or letters.
- A money cell whose separators are genuinely ambiguous (1.299 can mean about one thousand or about one) is always "flagged", never "fixed", and the reason names the two readings. A price that is wrong by a factor of a thousand is worse than one that a person must confirm.
- Never convert an amount from one currency into another.
- Do not change a cell that no issue names unless it is unambiguously malformed.
- "row" is exactly the row number that you were given, "field" one of the given target field names, and "confidence" a number from 0 to 1.

REPLY with ONLY a JSON array of objects, without prose and without markdown fences, like this:
[{"row": 12, "field": "category_id", "original": "Elektronics", "corrected": "Electronics", "action": "fixed", "reason": "Misspelling of the valid category Electronics.", "confidence": 0.95}]
When there is nothing to correct, reply with the empty array: []`

/**
 * Cells stay text, so a malformed or ambiguous value such as "1.299" reaches the prompt as
 * written.
 */
export type RowTexts = Record<string, string>

export interface CleanupIssue {
  /**
   * Has to be the number that the batch uses for the same row.
   */
  row: number
  field: string
  message: string
  severity: 'error' | 'warning'
}

export interface CleanupStructure {
  /**
   * The field is the name that a correction has to repeat; the label only explains it.
   */
  targetFields: readonly { field: string; label: string; required: boolean; dataType: ImportDataType }[]
  categoryNames: readonly string[]
  subcategoryNames: readonly string[]
  /** Valid rows, as examples. */
  examples: readonly RowTexts[]
  /**
   * An empty code leaves the paragraph about the currency out of the prompt.
   */
  currencyCode: string
}

/**
 * The names "Shoes" and "Bags" give the heading with "(2):" and then the line "Shoes, Bags". An
 * empty list gives "(0):" and "(none)", which tells the model that there is no valid name instead
 * of leaving a blank.
 */
const listUnder = (heading: string, names: readonly string[]) =>
  `${heading} (${names.length}):\n${names.join(', ') || '(none)'}`

/** The prompt's description of a few rows that failed. */
export function buildCleanupPrompt(
  batch: readonly { row: number; data: RowTexts }[],
  issuesByRow: ReadonlyMap<number, readonly CleanupIssue[]>,
  structure: CleanupStructure,
): string {
  const { targetFields, categoryNames, subcategoryNames, examples, currencyCode } = structure
  const rows = batch.map(({ row, data }) => {
    // A row without an entry in the map counts as having no issues and is still described, with
    // "(none)". An issue becomes a line such as "[error] price: Not a number".
    const issues = (issuesByRow.get(row) ?? []).map(
      ({ severity, field, message }) => `    [${severity}] ${field}: ${message}`,
    )
    // JSON escapes line breaks inside a cell, so the data of a row stays on one line and cannot be
    // taken for the next part of the layout.
    return [
      `Row ${row}:`,
      `  data: ${JSON.stringify(data)}`,
      '  issues:',
      ...(issues.length > 0 ? issues : ['    (none)']),
    ].join('\n')
  })
  // Sections are separated by blank lines. The currency section is spread in from an array, so
  // leaving it out adds no empty section. The request for the array comes last, after all the
  // data.
  return [
    [
      'TARGET FIELDS:',
      ...targetFields.map(
        ({ field, label, dataType, required }) =>
          `- ${field} (${label}): ${dataType}${required ? ', REQUIRED' : ''}`,
      ),
    ].join('\n'),
    ...(currencyCode
      ? [
          `STORE CURRENCY: ${currencyCode}. Money cells are written in this currency. Read a separator by that convention rather than assuming one, and NEVER convert an amount — correct only its formatting.`,
        ]
      : []),
    listUnder('VALID CATEGORY NAMES', categoryNames),
    listUnder('VALID SUBCATEGORY NAMES', subcategoryNames),
    `EXAMPLE CLEAN ROWS:\n${examples.map((row) => JSON.stringify(row)).join('\n') || '(none provided)'}`,
    `ROWS TO RECONCILE (only these failed validation):\n${rows.join('\n\n')}`,
    'Return the JSON array of corrections now.',
  ].join('\n\n')
}
