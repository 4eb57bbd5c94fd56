/*
 * Turns a parsed query into SQL by way of a tree of nodes, one for each table that is read. `root`
 * must come first: it builds the whole tree and then writes its conditions, which `rows` and
 * `total` put into their selects. While writing, `rows` also notes in `usedColumns` what each node
 * needs from its table, so that set is complete only afterwards. `run` comes last and numbers the
 * parameters. Values, table numbers and the budget belong to the statement, so one instance serves
 * one request.
 */
import type { Caller, Queries } from '../database/database.ts'
import { jsonRows } from '../database/json-rows.ts'
import { Budget, IN_TIME, needsDeadline } from './budget.ts'
import { type Catalogue, type Column, type Link, linkTo, type Relation, readable } from './catalogue.ts'
import { comparison, PATTERNS, valueCount } from './comparison.ts'
import { Failure } from './failure.ts'
import type { Condition, Embed, Item, Level, Order, Path, Query, Test } from './parse.ts'

/** A placeholder for a value until the statement's parameters are numbered. */
const MARK = '\ue000'

/** Quotes a name: one found in the catalogue, or an alias of the request's own. */
export const quoted = (name: string) =>
  `"${name.replaceAll(MARK, '').replaceAll('\0', '').replaceAll('"', '""')}"`
/**
 * Both parts are quoted separately, so a dot inside a name stays part of it: `"public"."a.b"`.
 */
export const qualifiedName = (relation: Relation) => `${quoted(relation.schema)}.${quoted(relation.name)}`

/**
 * Shared by all nodes without parameters of their own, so it must never be changed in place.
 */
const NOTHING: Level = { where: [], order: [], limit: null, offset: 0 }

/** One table of a request with those embedded in it: `s<n>` are its rows while chosen, `t<n>` once chosen. */
export interface Node {
  relation: Relation
  /** The table's name in the catalogue of links; a list that belongs to no table has none. */
  table: string | null
  from: string
  inner: string
  outer: string
  /**
   * What the select gives, with `*` already replaced by columns.
   */
  items: Item[]
  level: Level
  embeds: { embed: Embed; link: Link; node: Node }[]
  /**
   * The columns that the inner select must hand to the outer one. Filters run inside and don't
   * need to be listed. A column that the outer select names without adding it here makes the
   * statement fail.
   */
  usedColumns: Set<string>
  hasDeadline: boolean
  /** What the request asks of these rows, and which embedded rows they must have. */
  filters: string[]
  embedConditions: string[]
  /** The order that the rows keep when the request names none. */
  defaultOrder: ((alias: string) => string) | null
}

/**
 * Where a node's rows come from. The caller of `root` gives the first; `node` makes those of the
 * embedded tables.
 */
export interface Source {
  relation: Relation
  table: string | null
  /** The SQL that the rows come from. */
  from: string
  /** Columns whose reading has been settled before: the result of a procedure. */
  open?: boolean
}

/** Builds the one SQL statement of a request; every value of the request becomes a parameter. */
export class Statement {
  /**
   * A value's index here is the number inside its mark, so entries may only be added, never moved
   * or removed.
   */
  private readonly values: string[] = []
  /**
   * Runs through the whole tree, which keeps `s<n>` and `t<n>` unique however deep the selects
   * nest.
   */
  private count = 0
  private readonly budget: Budget
  private readonly copies = new Map<string, number>()

  constructor(
    private readonly catalogue: Catalogue,
    private readonly role: Caller['role'],
    private readonly query: Query,
  ) {
    this.budget = new Budget(role)
  }

  /**
   * The first value of a statement gives mark 0 followed by `::text`; with type `int4` it ends in
   * `::text::int4`. Values travel as text, and the database does the conversion.
   */
  value(text: string, type = 'text'): string {
    const place = `${MARK}${this.values.push(text) - 1}${MARK}::text`
    return type === 'text' ? place : `${place}::${type}`
  }

  /**
   * Numbers the values in the order in which the finished text names them. If the text has mark 2,
   * mark 2 and mark 0, it becomes `$1`, `$1`, `$2` with the values at 2 and 0. A condition can
   * thus appear in several places at the cost of one parameter, and a value whose SQL was dropped
   * isn't sent, which matters because PostgreSQL refuses surplus parameters.
   */
  async run<T>(inside: Queries, sql: string): Promise<T[]> {
    const values: string[] = []
    const numbers = new Map<string, number>()
    const text = sql.replaceAll(/\ue000(\d+)\ue000/g, (_, index: string) => {
      const number = numbers.get(index) ?? values.push(this.values[Number(index)] ?? '')
      numbers.set(index, number)
      return `$${number}`
    })
    return inside.query<T>(text, values)
  }

  /** The table of a request with everything embedded in it, conditions included. */
  root(source: Source): Node {
    const node = this.node(source, this.query.select, this.query.levels)
    // Needs the finished tree, since a condition may refer to any embedded table and its filters.
    this.decide(node)
    return node
  }

  private node(source: Source, items: Item[], levels: Map<string, Level>, way: Link[] = []): Node {
    // `way` holds the links from the root down to here. A turn is a list reached through a single
    // row, or through a table in between: there many rows can lead to the same one, and its list
    // is repeated for each. Single then list is 1 turn; list then list, both direct, is 0.
    const turns = way.filter((link, n) => !link.single && (way[n - 1]?.single || link.between))
    this.budget.check('turns', turns.length)
    // Charged before the embedded tables are built, not once the tree is complete.
    this.budget.spend('tables')
    const number = this.count++
    // Without an account every table has a deadline. For other roles only an embedded list can
    // have one; the root has no link above it and gets none.
    const node: Node = {
      relation: source.relation,
      table: source.table,
      from: source.from,
      inner: `s${number}`,
      outer: `t${number}`,
      items: items.flatMap((item) =>
        item.kind === 'all' ? this.everything(source.relation, source.open ?? false) : [item],
      ),
      level: levels.get('') ?? NOTHING,
      embeds: [],
      usedColumns: new Set(),
      hasDeadline:
        this.role === 'anon' || (way.at(-1)?.single === false && needsDeadline(turns.length, number)),
      filters: [],
      embedConditions: [],
      defaultOrder: null,
    }
    // Comes after `*` is replaced, so a star costs as much as the columns it stands for.
    this.spendColumns(node)
    this.budget.spend('conditions', node.level.order.length)
    const embeds = items.filter((item) => item.kind === 'embed')
    const below = this.below(embeds, levels)
    for (const embed of embeds) {
      const link = linkTo(this.catalogue, source.table ?? source.relation.name, embed.name, embed.hint)
      const target = this.catalogue.relations.get(link.to)
      if (!target) throw new Error(`no relation ${link.to}`)
      const readableTarget = readable(this.catalogue, target, this.role)
      const childSource = {
        relation: readableTarget,
        table: target.name,
        from: qualifiedName(readableTarget),
      }
      // `way` is copied, not extended, because the next embed on this level starts from the same
      // one.
      const child = this.node(childSource, embed.items, below.get(embed) ?? new Map(), [...way, link])
      node.embeds.push({ embed, link, node: child })
    }
    return node
  }

  /**
   * Copies are counted over the whole statement: a table embedded twice with the same column
   * counts 2 for it.
   */
  private spendColumns({ relation, items }: Node): void {
    this.budget.spend('columns', items.length)
    for (const item of items) {
      if (item.kind !== 'column') continue
      const column = `${relation.name}.${item.path.column}`
      const copies = (this.copies.get(column) ?? 0) + 1
      this.budget.check('copies', copies)
      this.copies.set(column, copies)
    }
  }

  /** Groups the request's parameters by embedded table, each named by its alias or else by its own name. */
  private below(embeds: Embed[], levels: Map<string, Level>): Map<Embed, Map<string, Level>> {
    const levelsByEmbed = new Map(embeds.map((embed) => [embed, new Map<string, Level>()]))
    for (const [path, level] of levels) {
      if (!path) continue
      // Takes off one step per level: `items.product` goes to the embed `items` as `product`, and
      // the node of `items` then hands it on to `product`.
      const [first = '', ...rest] = path.split('.')
      // An alias wins over a name. If one table is embedded twice without a matching alias, both
      // get the parameters.
      const byAlias = embeds.filter((embed) => embed.alias === first)
      const matches = byAlias.length ? byAlias : embeds.filter((embed) => embed.name === first)
      if (!matches.length) {
        throw new Failure(
          400,
          'PGRST108',
          `'${first}' is not an embedded resource in this request`,
          null,
          `Verify that '${first}' is included in the 'select' query parameter.`,
        )
      }
      // When no step is left, this is the key under which `node` finds the level's own parameters.
      for (const embed of matches) levelsByEmbed.get(embed)?.set(rest.join('.'), level)
    }
    return levelsByEmbed
  }

  /**
   * A star gives only what the role may read, instead of failing on a closed column. If it may
   * read none, the full list stays.
   */
  private everything(relation: Relation, open: boolean): Item[] {
    const all = [...relation.columns.values()]
    const allowed =
      open || this.role === 'service_role' ? all : all.filter((column) => column.readers.includes(this.role))
    return (allowed.length ? allowed : all).map(({ name }) => ({
      kind: 'column',
      path: { column: name, keys: [], asText: false },
      alias: name,
    }))
  }

  /**
   * Column names of a request become SQL only after this lookup. An unknown one fails with 42703,
   * which also makes the routes doubt their catalogue.
   */
  private column(node: Node, name: string): Column {
    const column = node.relation.columns.get(name)
    if (!column) throw new Failure(400, '42703', `column ${node.relation.name}.${name} does not exist`)
    return column
  }

  /** A column, or a place in its JSON, and its type. */
  private place(node: Node, path: Path): { of: (alias: string) => string; type: string } {
    const column = this.column(node, path.column)
    // For `data->address->>city` this gives `->` with the first key and `->>` with the second:
    // only the last arrow may give text, as the ones before it must leave JSON to step into.
    const steps = path.keys.map((key, n) => {
      const arrow = path.asText && n === path.keys.length - 1 ? '->>' : '->'
      // PostgreSQL takes an integer after an arrow as a place in an array and a text as a key, so
      // a number is written directly. Nine digits always fit its integer type; anything else
      // becomes a value.
      return /^-?\d{1,9}$/.test(key) ? `${arrow}${key}` : `${arrow}${this.value(key)}`
    })
    // Arrows work on JSON only, so a column of another type, such as an array, is converted first.
    const base = path.keys.length && !/^jsonb?$/.test(column.type) ? 'to_jsonb' : ''
    // `of` is a function because the same place is needed under different aliases. The keys became
    // values above, once, so each use repeats the same marks.
    return {
      of: (alias) =>
        steps.length
          ? `(${base}(${alias}.${quoted(column.name)})${steps.join('')})`
          : `${alias}.${quoted(column.name)}`,
      type: path.asText ? 'text' : path.keys.length ? 'jsonb' : column.type,
    }
  }

  private test(node: Node, test: Test): string {
    const { operator, value } = test
    this.budget.spend('conditions')
    this.budget.spend('values', valueCount(test))
    if (PATTERNS.has(operator)) {
      this.budget.spend('patternLength', value.length)
      // With `each` the value is a list of patterns, and each of them has to keep within the
      // length limit.
      const patterns = test.each ? value.split(',') : [value]
      this.budget.spend('patterns', patterns.length)
      for (const { length } of patterns) this.budget.check('longestPattern', length)
    }
    const embedded = node.embeds.find(
      ({ embed }) => embed.alias === test.path.column || embed.name === test.path.column,
    )
    // A test on an embedded table asks whether it has rows: `orders=is.null` gives `not exists`,
    // `orders=not.is.null` gives `exists`. A real column of that name goes first.
    if (embedded && operator === 'is' && !node.relation.columns.has(test.path.column)) {
      const existence = this.exists(node, embedded.link, embedded.node)
      return (value === 'null') === test.negated ? existence : `not ${existence}`
    }
    const { of, type } = this.place(node, test.path)
    // Filters use the inner alias, as they must apply before the page is cut.
    const subject = of(node.inner)
    const sql = comparison(subject, type, test, this.value.bind(this))
    if (!sql) throw new Failure(400, 'PGRST100', `"failed to parse filter (${operator}.${value})"`)
    // The brackets make `not` cover the whole comparison. Where that is null the negation is null
    // too, so such a row passes neither.
    return test.negated ? `not (${sql})` : sql
  }

  private condition(node: Node, condition: Condition): string {
    if (condition.kind === 'test') return this.test(node, condition)
    const parts = condition.parts.map((part) => this.condition(node, part))
    // The brackets keep an `or` group whole when it is joined to other conditions by `and`.
    const sql = `(${parts.join(condition.all ? ' and ' : ' or ')})`
    return condition.negated ? `not ${sql}` : sql
  }

  private decide(node: Node): void {
    // Embedded tables go first: `exists` copies their finished conditions as text, and would find
    // empty lists otherwise.
    for (const embedded of node.embeds) this.decide(embedded.node)
    node.filters = node.level.where.map((condition) => this.condition(node, condition))
    node.embedConditions = node.embeds
      .filter(({ embed }) => embed.inner)
      .map(({ link, node: child }) => this.exists(node, link, child))
  }

  /**
   * `link.columns` belong to the `from` side and `toColumns` to the `to` side, paired by position.
   * From `t0` to `s1` this gives, for example, `s1."order_id" = t0."id"`.
   */
  private joinCondition(link: Link, from: string, to: string): string {
    const equal = (a: string, as: string[], b: string, bs: string[]) =>
      as.map((column, n) => `${a}.${quoted(column)} = ${b}.${quoted(bs[n] ?? '')}`).join(' and ')
    if (!link.between) return equal(to, link.toColumns, from, link.columns)
    const { name, columns, toColumns } = link.between
    // Asks for existence instead of joining, so several matching rows in the table between don't
    // repeat a result row.
    return `exists (select from "public".${quoted(name)} b where ${equal('b', columns, from, link.columns)} and ${equal('b', toColumns, to, link.toColumns)})`
  }

  private exists(node: Node, link: Link, child: Node): string {
    // An embed's limit and offset play no part here; only its conditions decide. Those contain the
    // `exists` of the tables below it, so the text grows with depth, which is why its length is
    // charged.
    const where = [
      this.joinCondition(link, node.inner, child.inner),
      ...child.filters,
      ...child.embedConditions,
    ].join(' and ')
    this.budget.spend('subqueryLength', where.length)
    return `exists (select from ${child.from} ${child.inner} where ${where})`
  }

  /**
   * Gives functions because an order may be written twice: inside to choose the page, and outside
   * because a select doesn't promise to keep the order of the one within it.
   */
  private orders(node: Node): ((alias: string) => string)[] {
    if (!node.level.order.length) return node.defaultOrder ? [node.defaultOrder] : []
    return node.level.order.map((order: Order) => {
      const ending = `${order.descending ? ' desc' : ''}${order.nullsFirst === null ? '' : order.nullsFirst ? ' nulls first' : ' nulls last'}`
      if (!order.embed) {
        const { of } = this.place(node, order.path)
        return (alias: string) => {
          // The inner select reads the table directly; only the outer one depends on the columns
          // handed to it.
          if (alias === node.outer) node.usedColumns.add(order.path.column)
          return of(alias) + ending
        }
      }
      const embedded = node.embeds.find(
        ({ embed }) => embed.alias === order.embed || embed.name === order.embed,
      )
      // A list would give several values for one row, so only a single link can be sorted by.
      if (!embedded?.link.single) {
        throw new Failure(
          400,
          'PGRST118',
          `A related order on '${order.embed}' is not possible`,
          `'${node.relation.name}' and '${order.embed}' do not form a many-to-one or one-to-one relationship`,
        )
      }
      const { link, node: child } = embedded
      const { of } = this.place(child, order.path)
      return (alias: string) => {
        if (alias === node.outer) for (const column of link.columns) node.usedColumns.add(column)
        return `(select ${of('o')} from ${child.from} o where ${this.joinCondition(link, alias, 'o')})${ending}`
      }
    })
  }

  /** The rows of a node as a select; `link` ties them to the row above. */
  rows(node: Node, above?: { link: Link; alias: string }, depth = 0): string {
    // Works in two layers: the inner select filters, sorts and cuts the page, and the outer one
    // shapes the columns and fetches the embedded tables. The costly part is thus done for the
    // chosen rows only.
    const columns: string[] = []
    const joins: string[] = []
    let counting = false
    for (const item of node.items) {
      // `count` in a select means the number of rows, unless the table has a column of that name.
      if (item.kind === 'count' || (item.kind === 'column' && this.countsRows(node, item.path))) {
        counting = true
        columns.push(`count(*) as ${quoted(item.alias)}`)
      } else if (item.kind === 'column') {
        node.usedColumns.add(item.path.column)
        columns.push(`${this.place(node, item.path).of(node.outer)} as ${quoted(item.alias)}`)
      }
    }
    if (counting && columns.length > 1) {
      throw new Failure(400, 'PGRST123', 'A count stands alone, without other columns')
    }
    for (const { embed, link, node: child } of node.embeds) {
      // Comes before the `continue`: the columns of the link are handed out even if the embed
      // itself gives nothing.
      for (const column of link.columns) node.usedColumns.add(column)
      // An embed without columns only filters, which its `exists` has already done.
      if (!embed.items.length || counting) continue
      const rows = this.rows(child, { link, alias: node.outer }, depth + 1)
      // A single link gives an object, or null without a match; a list gives `[]`. The left join
      // on true keeps the row in either case.
      const json = link.single
        ? `select row_to_json(r) as j from (${rows}) r`
        : `select coalesce(json_agg(r), '[]') as j from ${jsonRows(rows, depth + 1)}`
      joins.push(` left join lateral (${json}) ${child.outer}j on true`)
      columns.push(`${child.outer}j.j as ${quoted(embed.alias)}`)
    }
    // A count gives one row, and sorting it by a column that isn't grouped would be an error.
    const orders = counting ? [] : this.orders(node)
    const orderBy = (alias: string) =>
      orders.length ? ` order by ${orders.map((order) => order(alias)).join(', ')}` : ''
    // Must run before `usedColumns` is read below, because it adds the columns of the order.
    const order = orderBy(node.outer)
    const { limit, offset } = node.level
    const isPaged = !counting && (limit !== null || offset > 0)
    // The order is needed inside only when a page is cut. Limit 10 and offset 20 give `limit 10
    // offset 20`.
    const page = isPaged
      ? `${orderBy(node.inner)}${limit === null ? '' : ` limit ${limit}`} offset ${offset}`
      : ''
    const where = [
      ...(above ? [this.joinCondition(above.link, above.alias, node.inner)] : []),
      ...node.filters,
      ...node.embedConditions,
      ...(node.hasDeadline ? [IN_TIME] : []),
    ].join(' and ')
    // Built last, when items, links and order have all added their columns. It may be empty, as
    // for a plain count, and PostgreSQL accepts a select without columns.
    const usedColumns = [...node.usedColumns].map((column) => `${node.inner}.${quoted(column)}`).join(', ')
    return `select ${columns.join(', ')} from (select ${usedColumns} from ${node.from} ${node.inner}${where && ` where ${where}`}${page}) ${node.outer}${joins.join('')}${order}`
  }

  private countsRows(node: Node, path: Path): boolean {
    return path.column === 'count' && !node.relation.columns.has('count')
  }

  /** The total row count, ignoring pagination. */
  total(node: Node): string {
    // Uses the same conditions as `rows`, with the same marks, so both can stand in one statement
    // and share parameters. Required embeds are conditions as well, so no join is needed.
    const where = [...node.filters, ...node.embedConditions, ...(node.hasDeadline ? [IN_TIME] : [])].join(
      ' and ',
    )
    return `(select count(*)::int from ${node.from} ${node.inner}${where && ` where ${where}`})`
  }

  /**
   * Tells `answer` whether a separate count is needed: without a limit or an offset, the rows
   * themselves are the total.
   */
  paged(node: Node): boolean {
    return node.level.limit !== null || node.level.offset > 0
  }
}
