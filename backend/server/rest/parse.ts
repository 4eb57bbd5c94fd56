/*
 * Turns the parameters of a query string into a `Query`: the selected items as a tree, and
 * filters, order and limits by the path of the table they belong to. `parseQuery` sorts the
 * parameters by key and gives their texts to a `Reader`, whose position the parsing functions move
 * forward together. `items` and `group` recurse for nested tables and conditions, with a depth
 * limit that protects the stack. Bad syntax throws the failure from `fail`, excessive size the one
 * from `tooIntricate`.
 */
import { MAX_NESTING, nestsTooDeep } from '../json.ts'
import { Failure, tooIntricate } from './failure.ts'

/**
 * `data->a->>b` becomes column `data`, keys [a, b] and `asText` true.
 */
export interface Path {
  column: string
  /** A JSON path; the last step may extract text. */
  keys: string[]
  asText: boolean
}
export interface Embed {
  kind: 'embed'
  name: string
  alias: string
  hint: string | null
  inner: boolean
  items: Item[]
}
export type Item =
  { kind: 'all' } | { kind: 'count'; alias: string } | { kind: 'column'; path: Path; alias: string } | Embed

export interface Test {
  kind: 'test'
  negated: boolean
  path: Path
  operator: string
  /** Compares with any or with all of a list. */
  each: 'any' | 'all' | null
  /**
   * Empty for `in`, whose values are in `list`; for other operators `list` is empty.
   */
  value: string
  list: string[]
}
export type Condition = Test | { kind: 'group'; negated: boolean; all: boolean; parts: Condition[] }

export interface Order {
  /** An embedded row whose column orders the rows. */
  embed: string | null
  path: Path
  descending: boolean
  /**
   * Null if the request doesn't say.
   */
  nullsFirst: boolean | null
}

/** The query options of one level: the root table or an embedded one. */
export interface Level {
  where: Condition[]
  order: Order[]
  limit: number | null
  offset: number
}

export interface Query {
  select: Item[]
  /** By the path of embedded names, '' for the table itself. */
  levels: Map<string, Level>
  columns: string[] | null
  onConflict: string[] | null
}

/**
 * These patterns are sticky: they match exactly at `lastIndex`, which `Reader.match` sets before
 * each use. An unquoted name may contain a hyphen but ends before `->`.
 */
const NAME = /"((?:[^"\\]|\\.)*)"|(?:(?!->)[^\s,().:!"])+/y
const KEY = /"((?:[^"\\]|\\.)*)"|(?:(?!->)[^,().:"])+/y
const QUOTED = /"((?:[^"\\]|\\.)*)"(?=[,)]|$)/y
/**
 * Takes a value whose inner quotes were not escaped: `"a"b"` followed by a comma gives `a"b`, as
 * the first quote followed by a comma, a parenthesis or the end closes it.
 */
const QUOTED_BADLY = /"(.*?)"(?=[,)]|$)/sy

const MAX_PARAMETERS = 200
/** In one parameter. */
const MAX_NAMES = 1000
/** An embedded table is several levels of SQL. */
const MAX_LEVELS = 30

const unescaped = (text: string) => text.replace(/\\(.)/gs, '$1')

/** A left-to-right parser for one query parameter. */
class Reader {
  private at = 0
  private names = 0
  /** False once a search for a closing quote has failed: repeating it for each value would take quadratic time. */
  private mayClose = true

  constructor(
    private readonly text: string,
    private readonly what: string,
  ) {}

  get ended(): boolean {
    return this.at >= this.text.length
  }

  /**
   * Returns the failure without throwing it, so callers have to write `throw`.
   */
  fail(): Failure {
    return new Failure(
      400,
      'PGRST100',
      `"failed to parse ${this.what} (${this.text.slice(0, 200)})" (line 1, column ${this.at + 1})`,
      `unexpected ${this.ended ? 'end of input' : `"${this.text.charAt(this.at)}"`}`,
    )
  }

  /**
   * Moves on only if the literal is next; a failed attempt leaves the position alone, so
   * alternatives can be tried in turn.
   */
  eat(literal: string): boolean {
    if (!this.text.startsWith(literal, this.at)) return false
    this.at += literal.length
    return true
  }

  need(literal: string): void {
    if (!this.eat(literal)) throw this.fail()
  }

  /**
   * The pattern must be sticky: otherwise it could match further on, and the position would
   * advance by the wrong length.
   */
  match(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.at
    const match = pattern.exec(this.text)
    if (match) this.at += match[0].length
    return match
  }

  countName(): void {
    if (++this.names > MAX_NAMES) throw tooIntricate()
  }

  name(pattern = NAME): string {
    this.countName()
    const match = this.match(pattern)
    if (!match) throw this.fail()
    return match[1] === undefined ? match[0] : unescaped(match[1])
  }

  path(column = this.name()): Path {
    const keys: string[] = []
    let asText = false
    // Nothing can follow a step that extracts text, so `a->>b->c` leaves `->c` unread for the
    // caller to reject.
    while (!asText && this.eat('->')) {
      asText = this.eat('>')
      if (keys.push(this.name(KEY)) > MAX_NESTING) throw tooIntricate()
    }
    return { column, keys, asText }
  }

  /** A value inside parentheses: quoted, a list or object in braces, or up to the next comma. */
  value(): string {
    if (this.mayClose && this.text.charAt(this.at) === '"') {
      const quotedValue = this.match(QUOTED)
      if (quotedValue) return unescaped(quotedValue[1] ?? '')
      const badlyQuoted = this.match(QUOTED_BADLY)
      if (badlyQuoted) return badlyQuoted[1] ?? ''
      this.mayClose = false
    }
    if (this.text.charAt(this.at) === '{') return this.braces()
    // Matches the empty text too, so `(a,,b)` holds three values.
    return this.match(/[^,)]*/y)?.[0] ?? ''
  }

  /**
   * Returns the text with its outer braces, at which the position must stand. Braces in quotes
   * don't count and a backslash skips the next character, so `{a,"}"}` is read whole.
   */
  private braces(): string {
    const start = this.at
    let depth = 0
    for (let inside = false; !this.ended; this.at++) {
      const sign = this.text.charAt(this.at)
      if (inside && sign === '\\') this.at++
      else if (sign === '"') inside = !inside
      else if (!inside && sign === '{') depth++
      else if (!inside && sign === '}' && --depth === 0) {
        this.at++
        return this.text.slice(start, this.at)
      }
    }
    throw this.fail()
  }

  list(): string[] {
    this.need('(')
    if (this.eat(')')) return []
    const values = [this.value()]
    while (this.eat(',')) values.push(this.value())
    this.need(')')
    return values
  }

  /**
   * A filter outside a group owns its whole parameter, so commas and parentheses are part of its
   * value.
   */
  rest(): string {
    const remainder = this.text.slice(this.at)
    this.at = this.text.length
    return remainder
  }

  /**
   * Leftover text is an error; without this check, `limit`-like trailing input after a valid start
   * would be ignored.
   */
  done<T>(result: T): T {
    if (!this.ended) throw this.fail()
    return result
  }
}

function items(reader: Reader, depth = 0): Item[] {
  if (depth > MAX_LEVELS) throw tooIntricate()
  const parsed: Item[] = []
  do {
    parsed.push(item(reader, depth))
  } while (reader.eat(','))
  return parsed
}

function item(reader: Reader, depth: number): Item {
  if (reader.eat('*')) {
    // A star doesn't pass through `name`, so it is counted here towards the same limit.
    reader.countName()
    return { kind: 'all' }
  }
  let name = reader.name()
  let alias: string | null = null
  if (reader.eat(':')) {
    // Whether the first name was an alias shows only at the colon: `writer:author` selects
    // `author` as `writer`.
    alias = name
    name = reader.name()
  }
  let hint: string | null = null
  let inner = false
  while (reader.eat('!')) {
    const word = reader.name()
    // `left` is accepted and changes nothing; of several hints the last one counts.
    if (word === 'inner') inner = true
    else if (word !== 'left') hint = word
  }
  if (name === 'count' && reader.eat('()')) return { kind: 'count', alias: alias ?? name }
  if (reader.eat('(')) {
    const inside = reader.eat(')') ? [] : items(reader, depth + 1)
    // For `()` the closing parenthesis has already been eaten above.
    if (inside.length) reader.need(')')
    return { kind: 'embed', name, alias: alias ?? name, hint, inner, items: inside }
  }
  if (hint || inner) throw reader.fail()
  const path = reader.path(name)
  // Array positions make poor names, so `data->tags->0` is called `tags`, and `data->0` falls back
  // to `data`.
  return { kind: 'column', path, alias: alias ?? path.keys.findLast((key) => !/^\d+$/.test(key)) ?? name }
}

/**
 * Reads `not.`, the operator and the value, as in `not.eq.5` or `like(any).{a*,b*}`. Any lowercase
 * word passes as an operator here. In a group, a value ends at a comma or parenthesis, which
 * separate the conditions.
 */
function test(reader: Reader, path: Path, grouped: boolean): Test {
  const negated = reader.eat('not.')
  const match = reader.match(/([a-z]+)(?:\((any|all)\))?\./y)
  if (!match) throw reader.fail()
  const operator = match[1] ?? ''
  const each = match[2] === 'any' || match[2] === 'all' ? match[2] : null
  const list = operator === 'in' ? reader.list() : []
  const value = operator === 'in' ? '' : grouped ? reader.value() : reader.rest()
  if ([value, ...list].some(nestsTooDeep)) throw tooIntricate()
  return { kind: 'test', negated, path, operator, each, value, list }
}

function group(reader: Reader, isNegated: boolean, all: boolean, depth = 0): Condition {
  if (depth > MAX_LEVELS) throw tooIntricate()
  reader.need('(')
  const parts: Condition[] = []
  do {
    // The lookahead for a parenthesis keeps a column named `and` or `or` usable, as in `or.eq.1`.
    const inside = reader.match(/(not\.)?(and|or)(?=\()/y)
    parts.push(
      inside
        ? group(reader, inside[1] !== undefined, inside[2] === 'and', depth + 1)
        : ((path) => {
            reader.need('.')
            return test(reader, path, true)
          })(reader.path()),
    )
  } while (reader.eat(','))
  reader.need(')')
  return { kind: 'group', negated: isNegated, all, parts }
}

function orders(reader: Reader): Order[] {
  const parsed: Order[] = []
  do {
    let embed: string | null = null
    let path = reader.path()
    // `author(name).desc` orders by a column of an embedded row; a JSON path can't name one.
    if (!path.keys.length && reader.eat('(')) {
      embed = path.column
      path = reader.path()
      reader.need(')')
    }
    // `.desc` is tried only if there was no `.asc`; without either the order is ascending.
    const descending = !reader.eat('.asc') && reader.eat('.desc')
    const nulls = reader.match(/\.nulls(first|last)/y)
    parsed.push({ embed, path, descending, nullsFirst: nulls ? nulls[1] === 'first' : null })
  } while (reader.eat(','))
  return parsed
}

function names(text: string, what: string): string[] {
  const reader = new Reader(text, what)
  const parsed = [reader.name()]
  while (reader.eat(',')) parsed.push(reader.name())
  return reader.done(parsed)
}

function amount(text: string, what: string): number {
  // Fifteen digits stay below 2^53, so the number is exact; signs and empty texts are refused.
  if (!/^\d{1,15}$/.test(text)) throw new Reader(text, what).fail()
  return Number(text)
}

/**
 * The path is optional and tried last, so `not.or` is a negated group and not an `or` on a table
 * `not`. `posts.comments.limit` gives the path `posts.comments`.
 */
const KEYWORDS = /^(?:(.+?)\.)??(?:(not\.)?(and|or)|(order|limit|offset))$/

/** Parses the query string; its names are not yet checked against the catalogue. */
export function parseQuery(parameters: [string, string][]): Query {
  if (parameters.length > MAX_PARAMETERS) throw tooIntricate()
  const query: Query = { select: [{ kind: 'all' }], levels: new Map(), columns: null, onConflict: null }
  // Creates a level on first use, so parameters may come in any order. Repeated filters and orders
  // add up, while a repeated limit or offset replaces the one before.
  const levelAt = (path: string): Level => {
    const existing = query.levels.get(path)
    if (existing) return existing
    const created: Level = { where: [], order: [], limit: null, offset: 0 }
    query.levels.set(path, created)
    return created
  }
  for (const [key, text] of parameters) {
    const keyword = KEYWORDS.exec(key)
    if (key === 'select') {
      // Drops whitespace outside quotes: `id, "full name"` becomes `id,"full name"`.
      const reader = new Reader(text.replace(/("[^"]*")|\s+/g, '$1'), 'select parameter')
      if (text) query.select = reader.done(items(reader))
    } else if (key === 'columns') query.columns = names(text, 'columns parameter')
    else if (key === 'on_conflict') query.onConflict = names(text, 'on_conflict parameter')
    else if (keyword) {
      const [, path = '', not, logic, word] = keyword
      const at = levelAt(path)
      const reader = new Reader(text, logic ? 'logic tree' : `${word}`)
      if (logic) at.where.push(reader.done(group(reader, not !== undefined, logic === 'and')))
      else if (word === 'order') at.order.push(...reader.done(orders(reader)))
      else if (word === 'limit') at.limit = amount(text, 'limit')
      else at.offset = amount(text, 'offset')
    } else {
      // Looks for the dot before the first arrow, since later ones may belong to a JSON key.
      // `author.data->>city` filters `data->>city` at the level `author`; without a dot it is the
      // root table.
      const dot = key.split('->', 1)[0]?.lastIndexOf('.') ?? -1
      const column = new Reader(key.slice(dot + 1), 'filter')
      const path = column.done(column.path())
      levelAt(dot < 0 ? '' : key.slice(0, dot)).where.push(test(new Reader(text, 'filter'), path, false))
    }
  }
  return query
}
