/*
 * Keeps the stock of one shop in memory while its trading days are played through. Deliveries
 * raise the counts and post their value to the books, and baskets lower them again. Articles that
 * carry codes also have a list of single units, whose status moves along with the count. The calls
 * must come in order of time, since each one works on what the previous ones left, and the final
 * state is written once at the end.
 */
import type { Queries, Row } from '../server/database/database.ts'
import type { Books } from './books.ts'
import { KNOWN_GOODS } from './known.ts'
import type { Random } from './random.ts'
import { insertRows } from './rows.ts'
import type { Article } from './shelves.ts'

interface Unit {
  id: string
  barcode: string
  status: 'available' | 'sold' | 'damaged'
  created: Date
  changed: Date
}

/** What lies on the shelves at each moment; every delivery is in the books. */
export class Stockroom {
  /**
   * Counts by article id. A missing entry means zero, and an empty map means that nothing has been
   * delivered yet.
   */
  private readonly stock = new Map<string, number>()
  private readonly units = new Map<string, Unit[]>()
  /** Nobody reorders these, so that the shop has something to run out of. */
  private readonly forgotten: Set<string>

  constructor(
    private readonly store: string,
    private readonly random: Random,
    private readonly articles: Article[],
    private readonly books: Books,
  ) {
    // Known goods are ruled out before the dice are thrown, so they are always reordered; each
    // other article has a 14 per cent chance of being forgotten.
    const knownNames = new Set(Object.values(KNOWN_GOODS).map(({ name }) => name))
    this.forgotten = new Set(
      articles.filter(({ name }) => !knownNames.has(name) && this.random.chance(0.14)).map(({ id }) => id),
    )
  }

  has(article: Article, quantity: number): boolean {
    return (this.stock.get(article.id) ?? 0) >= quantity
  }

  /** Fills up what has run low. The first delivery is the opening stock. */
  deliver(at: Date, daysAgo: number): void {
    // Worked out once before the loop, because the first article stored makes the map non-empty
    // and the rest would no longer count as opening stock.
    const opening = this.stock.size === 0
    for (const article of this.articles) {
      const unitsLeft = this.stock.get(article.id) ?? 0
      // Stock above twice the threshold needs no refill. Forgotten articles are still restocked
      // until 40 days ago and only run down after that.
      if (!opening && (unitsLeft > article.threshold * 2 || (this.forgotten.has(article.id) && daysAgo < 40)))
        continue
      // Dearer goods are kept in smaller numbers. At a price of 2,000 the target is 26 plus a draw
      // from 0 to 9; with 4 left and a draw of 5, 27 units arrive and the stock becomes 31.
      const full = article.price > 50000 ? 3 : article.price > 10000 ? 5 : article.price > 3000 ? 9 : 26
      const quantity = full + this.random.between(0, Math.ceil(full / 3)) - unitsLeft
      this.stock.set(article.id, unitsLeft + quantity)
      if (article.coded) this.label(article, quantity, at)
      const words = `${article.name} (${article.sku}) - Qty: ${quantity}`
      // The same value goes to both sides, which keeps the entry balanced. Opening stock is filed
      // under the article's own id, while each restock gets a fresh one.
      this.books.post(
        at,
        'INV',
        'INVENTORY_ADDITION',
        opening ? article.id : this.random.uuid(),
        `${opening ? 'Opening inventory' : 'Inventory restock'}: ${words}`,
        [
          ['1201', quantity * article.cost, 0, 'Inventory increase'],
          ['3001', 0, quantity * article.cost, 'Owner investment in inventory'],
        ],
      )
    }
  }

  /** Takes goods out; returns the codes of the units where they have some. */
  take(article: Article, quantity: number, at: Date): string[] {
    // The check comes before any change, so a failed call leaves the stock as it was. Callers ask
    // has() first.
    const unitsLeft = (this.stock.get(article.id) ?? 0) - quantity
    if (unitsLeft < 0) throw new Error(`${article.sku} is out of stock`)
    this.stock.set(article.id, unitsLeft)
    // Units are added at the end of the list, so the oldest available ones go first. Articles
    // without codes give an empty list.
    const soldUnits = (this.units.get(article.id) ?? [])
      .filter(({ status }) => status === 'available')
      .slice(0, article.coded ? quantity : 0)
    for (const unit of soldUnits) Object.assign(unit, { status: 'sold', changed: at })
    return soldUnits.map(({ barcode }) => barcode)
  }

  /**
   * Reverses take(): the count rises by the quantity, and only units whose codes are passed become
   * available again. For goods without codes the list is empty and just the count changes.
   */
  putBack(article: Article, quantity: number, codes: string[], at: Date): void {
    this.stock.set(article.id, (this.stock.get(article.id) ?? 0) + quantity)
    for (const unit of this.units.get(article.id) ?? []) {
      if (codes.includes(unit.barcode)) Object.assign(unit, { status: 'available', changed: at })
    }
  }

  private label(article: Article, quantity: number, at: Date): void {
    const units = this.units.get(article.id) ?? []
    this.units.set(article.id, units)
    for (let n = 0; n < quantity; n++) {
      // Numbering goes on from the units already made, sold ones included, so a code is not used
      // twice for an article. After 26 units the next one ends in -0027.
      const barcode = `${article.sku}-${String(units.length + 1).padStart(4, '0')}`
      units.push({ id: this.random.uuid(), barcode, status: 'available', created: at, changed: at })
    }
  }

  /**
   * Stores the state at the time of the call, so later movements would be missing. Articles that
   * were never delivered still get a row, with a stock of 0.
   */
  async write(inside: Queries): Promise<void> {
    await insertRows(
      inside,
      'inventory_tracking',
      this.articles.map((article) => ({
        variant_id: article.id,
        store_id: this.store,
        stock: this.stock.get(article.id) ?? 0,
        threshold: article.threshold,
      })),
    )
    const units: Row[] = [...this.units].flatMap(([variant_id, ownUnits]) =>
      ownUnits.map(({ id, barcode, status, created, changed }) => ({
        id,
        store_id: this.store,
        variant_id,
        barcode,
        status,
        created_at: created,
        updated_at: changed,
      })),
    )
    await insertRows(inside, 'barcode_inventory', units)
  }
}
