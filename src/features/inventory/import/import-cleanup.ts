/*
 * Asks the assistant to correct the import rows that have issues and turns its replies into typed
 * fixes. The issues are grouped by row, and the rows go out in batches, one after the other. Each
 * reply is read by parseCleanupReply, which drops whatever the batch didn't ask about. A batch
 * without a usable answer adds to the warning, while the fixes of the others are kept. Once a
 * reply is final, it stands for all later batches too, and the model isn't called again.
 */
import { formatCount } from '@/foundation/text/plural'
import {
  type AssistantReply,
  generateWithAssistant,
  listInReply,
  partsOf,
  UNREADABLE_REPLY,
} from '../assist/generate'
import {
  buildCleanupPrompt,
  type CleanupIssue,
  type CleanupStructure,
  IMPORT_CLEANUP_SYSTEM_PROMPT,
  type RowTexts,
} from './cleanup-prompt'

const IMPORT_CLEANUP_MODEL = 'claude-haiku-4-5'
const IMPORT_CLEANUP_BATCH_SIZE = 25
const IMPORT_CLEANUP_MAX_ROWS = 300

export interface ImportCleanupRequest extends CleanupStructure {
  storeId: string
  /** Of the whole file, in its order. */
  rows: readonly RowTexts[]
  issues: readonly CleanupIssue[]
}

/** A correction of one cell that the merchant can accept. */
export interface CleanupFix {
  row: number
  field: string
  original: string | null
  corrected: string | null
  /** A flagged one needs a person to look at it. */
  action: 'fixed' | 'flagged'
  reason: string
  confidence: number
}

export interface ImportCleanupResult {
  fixes: CleanupFix[]
  /** There were too many rows to analyze. */
  skipped: boolean
  warning: string | null
  analyzedRowCount: number
}

const textOrNull = (value: unknown) => (value === null || value === undefined ? null : String(value))

/**
 * Blank text gives NaN, because Number(' ') is 0 and would pass for a real confidence.
 */
const numberIn = (value: unknown) =>
  typeof value === 'number' || (typeof value === 'string' && value.trim()) ? Number(value) : Number.NaN

/** The reply's corrections, without those for cells that weren't in the request. */
export function parseCleanupReply(
  reply: string | null,
  rowSet: ReadonlySet<number>,
  fieldSet: ReadonlySet<string>,
): CleanupFix[] {
  return (listInReply(reply ?? '') ?? []).flatMap((element): CleanupFix[] => {
    const parts = partsOf(element)
    const row = numberIn(parts?.get('row'))
    const field = parts?.get('field')
    // A row may come as 7 or "7". One that is missing becomes NaN, which is in no batch, so the
    // element is dropped.
    if (!parts || !rowSet.has(row) || typeof field !== 'string' || !fieldSet.has(field)) return []
    const action = parts.get('action') === 'flagged' ? 'flagged' : 'fixed'
    const reason = parts.get('reason')
    // Kept within 0 to 1: 1.7 becomes 1, while "high" is no number and gets the assumed value, 0.8
    // for a fix or 0.4 for a flagged cell.
    const confidence = numberIn(parts.get('confidence'))
    const assumedConfidence = action === 'fixed' ? 0.8 : 0.4
    return [
      {
        row,
        field,
        original: textOrNull(parts.get('original')),
        corrected: textOrNull(parts.get('corrected')),
        action,
        reason: typeof reason === 'string' ? reason : '',
        confidence: Number.isFinite(confidence) ? Math.min(Math.max(confidence, 0), 1) : assumedConfidence,
      },
    ]
  })
}

const askCleanupModel = (prompt: string, systemPrompt: string, storeId: string) =>
  generateWithAssistant({ prompt, systemPrompt, model: IMPORT_CLEANUP_MODEL, storeId })

/** Has the model propose corrections for the rows that have issues, a batch at a time. It changes nothing. */
export async function runImportCleanup(
  request: ImportCleanupRequest,
  onProgress?: (analyzed: number, total: number) => void,
): Promise<ImportCleanupResult> {
  const issuesByRow = new Map<number, CleanupIssue[]>()
  for (const issue of request.issues) {
    if (issue.row >= 1) issuesByRow.set(issue.row, [...(issuesByRow.get(issue.row) ?? []), issue])
  }
  // Sorted as numbers, since the default order would put row 10 before row 9.
  const numbers = [...issuesByRow.keys()].sort((one, other) => one - other)
  const total = numbers.length
  const result: ImportCleanupResult = { fixes: [], skipped: false, warning: null, analyzedRowCount: 0 }
  // Exactly 300 rows still run, in 12 batches.
  if (total > IMPORT_CLEANUP_MAX_ROWS) {
    const warning = `${total} rows have issues — that's above the AI limit of ${IMPORT_CLEANUP_MAX_ROWS}. AI preprocessing was skipped; please fix the source file (this usually means a mapping or formatting problem affecting most rows).`
    return { ...result, skipped: true, warning }
  }

  const fields = new Set(request.targetFields.map(({ field }) => field))
  let unansweredCount = 0
  let final: AssistantReply | undefined
  for (let start = 0; start < total; start += IMPORT_CLEANUP_BATCH_SIZE) {
    // Row numbers start at 1, so row 1 is rows[0]. A number past the end of the file is sent with
    // no cells.
    const batch = numbers
      .slice(start, start + IMPORT_CLEANUP_BATCH_SIZE)
      .map((row) => ({ row, data: request.rows[row - 1] ?? {} }))
    const prompt = buildCleanupPrompt(batch, issuesByRow, request)
    const reply = final ?? (await askCleanupModel(prompt, IMPORT_CLEANUP_SYSTEM_PROMPT, request.storeId))
    if (reply.isFinal) final = reply
    // Text without a list in it counts as unanswered. An empty list is an answer: nothing to
    // correct.
    const refusal = reply.text === null ? reply.refusal : !listInReply(reply.text) && UNREADABLE_REPLY
    if (refusal) {
      unansweredCount += batch.length
      // Written anew after each failed batch. If only the second batch of 60 rows fails, it speaks
      // of 25 rows; the bare refusal is left only when all 60 got no answer.
      result.warning =
        unansweredCount === total
          ? refusal
          : `${formatCount(unansweredCount, 'row')} could not be analyzed. ${refusal}`
    }
    result.fixes.push(...parseCleanupReply(reply.text, new Set(batch.map(({ row }) => row)), fields))
    // Refused batches count too, so that the progress reaches the total.
    result.analyzedRowCount += batch.length
    onProgress?.(result.analyzedRowCount, total)
  }
  return result
}
