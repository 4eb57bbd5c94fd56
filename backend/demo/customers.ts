/*
 * Invents the customers of a demo store and turns them into table rows. inviteCustomers walks
 * through the groups of habits and draws a unique name, contact details and a joining date for
 * each person, while the visiting pattern is copied from the group. customerRow then keeps what
 * the table stores and leaves out the pattern, which serves only the seeding.
 */
import type { Row } from '../server/database/database.ts'
import type { Random } from './random.ts'
import { shopTime } from './shop-time.ts'

export interface Customer {
  id: string
  name: string
  email: string
  phone: string
  address: string
  joined: Date
  /** How often they come, and between how many days ago and how many. */
  visits: number
  /**
   * The larger of the two, since both count backwards from today: 90 and 34 mean visits that
   * stopped 34 days ago.
   */
  from: number
  until: number
}

const FIRST =
  'Achieng Akinyi Amani Anita Asha Atieno Auma Barasa Baraka Betty Caroline Chebet Collins Cynthia David Dennis Diana Edwin Elijah Esther Fatuma Felix Florence Gathoni George Hassan Irene Jabali James Jane Joseph Joy Judith Juma Kamene Karanja Kendi Kimani Kiptoo Leah Lilian Linda Lucy Makena Maria Martin Mary Mohamed Moraa Muthoni Mwende Naomi Neema Njoki Nyambura Odhiambo Omar Patrick Paul Philip Priya Rahma Rajesh Rehema Robert Samuel Sarah Sharon Simon Stella Susan Thomas Tom Valentine Victor Wairimu Wanjiku Winnie Yusuf Zainab'.split(
    ' ',
  )
/**
 * Some names stand in both lists, so a customer can be called Juma Juma.
 */
const LAST =
  'Abdalla Achieng Ali Barasa Chebet Cheruiyot Gathogo Gitau Hassan Juma Kamande Kariuki Karimi Kibet Kilonzo Kimathi Kiplagat Koech Korir Lagat Maina Mbugua Mburu Mohamed Muchiri Munyao Murithi Musyoka Mutiso Mutua Mwangi Naliaka Ndegwa Ngugi Njoroge Nyaga Nyongesa Obura Ochieng Odera Ogola Okoth Omondi Onyango Opiyo Otieno Owino Patel Rotich Ruto Shah Simiyu Wafula Waithaka Wambua Wanyama Were'.split(
    ' ',
  )
/**
 * Split at the comma, because names such as South B contain spaces.
 */
const AREAS =
  'Kilimani, Lavington, Westlands, Karen, Parklands, South B, South C, Kileleshwa, Hurlingham, Runda, Lang’ata, Ngong Road, Muthaiga, Upper Hill'.split(
    ', ',
  )

/** How many customers keep to a pattern: most come now and then, some stayed away, and a few have just found the shop. */
const HABITS = [
  { count: 12, visits: 9, from: 90, until: 0, joined: [200, 950] },
  { count: 26, visits: 3.5, from: 90, until: 0, joined: [120, 900] },
  { count: 46, visits: 1, from: 90, until: 0, joined: [95, 700] },
  { count: 14, visits: 3, from: 90, until: 34, joined: [150, 800] },
  { count: 18, visits: 1, from: 90, until: 55, joined: [95, 600] },
  { count: 16, visits: 2, from: 14, until: 0, joined: [14, 18] },
  { count: 8, visits: 0, from: 0, until: 0, joined: [1, 60] },
]

/** As many as the share of the usual crowd, led by the shop's best customer. */
export function inviteCustomers(random: Random, bestCustomer: string, share = 1): Customer[] {
  // Holding the best customer's name from the start keeps the draws below from giving it to
  // somebody else.
  const names = new Set([bestCustomer])
  // In each group the latest possible joining day is no later than the day its visits begin, so
  // nobody shops on a day before they joined. Rounding up keeps at least one person per group for
  // any share above zero: 12 at a share of 0.3 gives 4.
  return HABITS.flatMap(({ count, visits, from, until, joined: [earliest = 0, latest = 0] }, group) =>
    Array.from({ length: Math.ceil(count * share) }, (_, n) => {
      let name = bestCustomer
      // Only the first person of the first group skips the draw and stays the best customer. The
      // others draw until a name is free, which needs far more combinations than people.
      if (group || n) while (names.has(name)) name = `${random.pick(FIRST)} ${random.pick(LAST)}`
      names.add(name)
      // Unique names make unique addresses, and the best customer's has to come out as the one in
      // KNOWN_CUSTOMER.
      const handle = name.toLowerCase().replace(' ', '.')
      return {
        id: random.uuid(),
        name,
        email: `${handle}@example.com`,
        phone: `+254 7${random.between(10, 29)} 000 ${random.between(100, 999)}`,
        address: `${random.between(2, 180)} ${random.pick(AREAS)}, Nairobi`,
        joined: shopTime(random.between(earliest, latest), random.between(9, 17), random.between(0, 59)),
        visits,
        from,
        until,
      }
    }),
  )
}

export const customerRow = (store: string, customer: Customer): Row => ({
  id: customer.id,
  store_id: store,
  name: customer.name,
  email: customer.email,
  phone: customer.phone,
  address: customer.address,
  join_date: customer.joined,
  created_at: customer.joined,
})
