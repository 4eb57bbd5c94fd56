/*
 * Finds a store code that no row in `stores` has yet. The code derived from the name is tried
 * first, then its prefix with 001 to 999, one query at a time until one is free.
 */
import { PostgrestError } from '@supabase/postgrest-js'
import { backendClient } from '@/foundation/backend/backend-client'
import { deriveStoreCode } from '@/foundation/store/store-code'

export async function isStoreCodeAvailable(code: string): Promise<boolean> {
  const wantedCode = code.trim().toUpperCase()
  if (!wantedCode) return false
  const { count, error } = await backendClient
    .from('stores')
    .select('id', { count: 'exact', head: true })
    .eq('store_code', wantedCode)
  if (error) {
    console.error('Error checking store code availability:', error)
    throw new PostgrestError(error)
  }
  return count === 0
}

export async function generateStoreCode(storeName: string): Promise<string> {
  const candidate = deriveStoreCode(storeName)
  if (await isStoreCodeAvailable(candidate)) return candidate
  // Digits go and X fills up: '7UPDRI' gives '7UP', then 'UP', then 'UPX', so the first try is
  // UPX001.
  const prefix = candidate.slice(0, 3).replace(/[0-9]/g, '').padEnd(3, 'X')
  for (let number = 1; number <= 999; number++) {
    const code = prefix + String(number).padStart(3, '0')
    if (await isStoreCodeAvailable(code)) return code
  }
  throw new Error('Unable to generate unique store code')
}
