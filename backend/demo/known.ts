/** What tests and journeys may count on finding in the demo shop. */
export const DEMO_STORE = { name: 'Kettle & Crane', code: 'KETTLE' }
export const RIVAL_STORE = { name: 'Coral & Cane', code: 'CORAL1' }
export const WHOLESALE_STORE = { name: 'Rift Valley Packaging', code: 'RIFTVP' }
export const DEMO_AGENCY = { name: 'Tandem Commerce Studio', slug: 'tandem', brand: 'Tandem' }
export const AGENCY_CLIENT_STORE = { name: 'Chebet Flowers', code: 'CHEBET' }

/** The demo accounts, with their descriptions in the startup message. */
export const DEMO_PEOPLE = {
  owner: { email: 'owner@demo.test', name: 'Wanjiru Kamau', does: 'owns the first store' },
  admin: { email: 'admin@demo.test', name: 'Daniel Otieno', does: 'administers it' },
  manager: { email: 'manager@demo.test', name: 'Grace Achieng', does: 'manages it' },
  marketing: { email: 'marketing@demo.test', name: 'Zawadi Njeri', does: 'runs its campaigns' },
  developer: { email: 'developer@demo.test', name: 'Kevin Mutua', does: 'connects it to other systems' },
  cashier: { email: 'cashier@demo.test', name: 'Brian Kiprop', does: 'works at its till' },
  staff: { email: 'staff@demo.test', name: 'Mercy Wambui', does: 'looks after its shelves' },
  rival: { email: 'rival@demo.test', name: 'Salim Bakari', does: 'owns the second store' },
  supplier: { email: 'supplier@demo.test', name: 'Joseph Kariuki', does: 'sells wholesale to the first' },
  operator: { email: 'operator@demo.test', name: 'Ruth Maina', does: 'runs the platform' },
  agency: { email: 'agency@demo.test', name: 'Amani Mwangi', does: 'owns an agency, at /agency' },
  client: { email: 'client@demo.test', name: 'Neema Chebet', does: 'owns a client store of that agency' },
  builder: { email: 'builder@demo.test', name: 'Amina Hassan', does: 'builds apps that connect to stores' },
  shopper: { email: 'shopper@demo.test', name: 'Peter Ndungu', does: 'buys online' },
}
export type DemoPerson = keyof typeof DEMO_PEOPLE

/** Always in stock, at a price that no running offer changes while the basket is small. */
export const KNOWN_GOODS = {
  /** One variant. */
  mug: { name: 'Crane Mug', sku: 'CRA-MUG', price: 1250 },
  /** Six variants: two sizes, three grinds. */
  coffee: { name: 'Kirinyaga AA', sku: 'KIR-AA-250G-WHOLE', price: 1390 },
  /** Every unit has its own code. */
  mill: { name: 'Burrow Hand Mill', sku: 'BUR-HAN', price: 9800 },
}

/** The shop's best customer. */
export const KNOWN_CUSTOMER = { name: 'Nafula Wekesa', email: 'nafula.wekesa@example.com' }

/** Hers, and untouched. */
export const KNOWN_GIFT_CARD = { code: 'CRANE-5000', value: 5000 }
