export type KeyEnvironment = 'production' | 'sandbox'
export type KeyType = 'secret' | 'publishable'

/** What precedes a key's random part, such as "brellix_sk_live_". */
export function keyStart(prefix: string, type: KeyType, environment: string): string {
  return `${prefix}_${type === 'secret' ? 'sk' : 'pk'}_${environment === 'production' ? 'live' : 'test'}_`
}
