import type { Caller } from '../database/database.ts'
import { tooIntricate } from './failure.ts'

const SIGNED_IN = {
  /** The table of the request and all that are embedded in it. */
  tables: 50,
  columns: 1500,
  /** How often one column is selected: each alias of a long text adds it to every row once more. */
  copies: 50,
  /** Filters and sort keys. */
  conditions: 200,
  /** In the lists of all filters. */
  values: 200_000,
  /** `like` costs the length of a text times that of the pattern, for each pattern and row; within a row nothing ends it. */
  patterns: 20,
  patternLength: 500,
  longestPattern: 200,
  /** Characters of subqueries; a filter on an embedded table repeats everything nested in it. */
  subqueryLength: 30_000,
  /** Going up to one row and down to many again multiplies the rows of a response each time. */
  turns: 2,
}
type Limits = typeof SIGNED_IN

const VISITOR: Limits = {
  tables: 15,
  columns: 300,
  copies: 15,
  conditions: 50,
  values: 1000,
  patterns: 10,
  patternLength: 500,
  longestPattern: 200,
  subqueryLength: 5000,
  turns: 0,
}

/**
 * Whether the rows of an embedded table can multiply beyond what a visitor may ask for, and so get a deadline. What a
 * visitor reads always has one: a policy may look at each row of a large catalogue.
 */
export const needsDeadline = (turns: number, tablesBefore: number) =>
  turns > VISITOR.turns || tablesBefore >= VISITOR.tables

/** A condition that is true for a second from its first row on, and then cancels the statement. */
export const IN_TIME = `(clock_timestamp() < (select clock_timestamp() + interval '1 second') or app.time_out())`

/** Limits the size of one request's statement: the embedded database can't cancel one that runs too long. */
export class Budget {
  private readonly remaining: Limits

  constructor(role: Caller['role']) {
    this.remaining = { ...(role === 'anon' ? VISITOR : SIGNED_IN) }
  }

  check(what: keyof Limits, amount: number): void {
    if (amount > this.remaining[what]) throw tooIntricate()
  }

  spend(what: keyof Limits, amount = 1): void {
    this.check(what, amount)
    this.remaining[what] -= amount
  }
}
