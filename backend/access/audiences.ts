import { INTRUDERS, type Intruder, type Keeper } from './world.ts'

export interface Audience {
  /** Succeeds with the same request that the intruders are refused; none if it is open to everyone. */
  keeper?: Keeper
  admits?: readonly Intruder[]
  /** The response to admitted callers contains rows that aren't theirs. */
  discloses?: true
}

const SIGNED_IN = INTRUDERS.filter((one) => one !== 'visitor')

const AUDIENCES = {
  /** Answers with what is public, or with what a link or a code opens. */
  anyone: { admits: INTRUDERS, discloses: true },
  /** Acts on the caller's own account alone. */
  signedIn: { admits: SIGNED_IN },
  /** What the platform offers to everyone with an account. */
  accounts: { admits: SIGNED_IN, discloses: true },
  /** What it offers to everyone who runs a store. */
  merchants: { keeper: 'owner', admits: ['rival'], discloses: true },
  /** The store's people, cashiers included. */
  till: { keeper: 'owner', admits: ['cashier'] },
  /** The store's people who hold a permission that a cashier lacks. */
  owner: { keeper: 'owner' },
  /** Whoever may add people to some store learns the name behind an exact address. */
  accountLookup: { keeper: 'owner', discloses: true },
  /** The people of the wholesale store. */
  supplier: { keeper: 'supplier' },
  /** The people of an agency's client store. */
  client: { keeper: 'client' },
  /** The shopper whose record it is. */
  customer: { keeper: 'customer' },
  /** The developer whose app it is. */
  builder: { keeper: 'builder' },
  /** The way to the agency's code. */
  agencyAccount: { keeper: 'agency', admits: ['uncheckedAgent'] },
  agency: { keeper: 'agency' },
  /** The same for every agency, each on its own rows. */
  agencies: { keeper: 'agency', admits: ['rivalAgency'] },
  /** The way to the operator's code. */
  operatorAccount: { keeper: 'operator', admits: ['uncheckedOperator'] },
  operator: { keeper: 'operator' },
  /** A provider or an app, by its signature or key: no session opens it. The area's tests send the signed request. */
  signed: {},
} satisfies Record<string, Audience>

type AudienceName = keyof typeof AUDIENCES

export const audienceOf = (name: AudienceName): Audience => AUDIENCES[name]

/** The default export of `procedures/DOMAIN.ts`: the procedures of `backend/schema/DOMAIN.sql`, in alphabetical order. */
export type Procedures = Record<string, AudienceName>

/** Names, separated by white space, under their audience. */
export type Entries = Partial<Record<AudienceName, string>>

export const wordsOf = (text: string) => text.trim().split(/\s+/)

export const listOf = (entries: Entries): [name: string, audience: Audience][] =>
  Object.entries(AUDIENCES).flatMap(([key, audience]) => {
    const names = entries[key as keyof Entries]
    return names ? wordsOf(names).map((name): [string, Audience] => [name, audience]) : []
  })
