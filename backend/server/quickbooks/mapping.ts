/*
 * Matches a store's own accounts with those of its QuickBooks company. Suggesting reads both lists
 * and adds the saved choice and a proposal to each account; saving checks the choices against a
 * fresh list and replaces the stored ones. Rows are kept by store and company, so a mapping for
 * another company stays untouched.
 */
import { HttpError } from '../edge-function.ts'
import { type Company, queryAll } from './client.ts'
import { requeueJournal } from './quickbooks.jobs.ts'
import { type QuickBooksAccount, suggestAccount } from './suggest-account.ts'

interface Account {
  Id: string
  Name: string
  /**
   * Includes the parents of a sub-account, as in `Travel:Hotels`, which tells apart accounts with
   * the same short name.
   */
  FullyQualifiedName?: string
  AccountType: string
}

export async function listAccounts(company: Company): Promise<QuickBooksAccount[]> {
  const accounts = await queryAll<Account>(company, 'Account', 'Active = true')
  return accounts.map((one) => ({
    id: one.Id,
    name: one.FullyQualifiedName ?? one.Name,
    type: one.AccountType,
  }))
}

export async function suggestMapping(company: Company) {
  const theirs = await listAccounts(company)
  // Inactive accounts stay listed while journal lines use them. The left join keeps unmapped
  // accounts, with null as their current id.
  const ours = await company.backend.database.query<{ mv_account_name: string; mv_account_type: string }>(
    `select a.account_code as mv_account_code, a.account_name as mv_account_name,
       a.account_type_id as mv_account_type, m.external_id as current_external_account_id
     from chart_of_accounts a
     left join app.quickbooks_accounts m on m.store_id = a.store_id and m.realm_id = $2 and m.account_id = a.id
     where a.store_id = $1 and (a.is_active or exists (select from journal_entry_lines l where l.account_id = a.id))
     order by a.account_code`,
    [company.storeId, company.realmId],
  )
  return {
    accounts: ours.map((account) => ({
      ...account,
      suggested_external_account_id: suggestAccount(account.mv_account_name, account.mv_account_type, theirs),
    })),
    qbo_accounts: theirs,
  }
}

/** Replaces the whole mapping, and gives the entries that were skipped or refused another turn. */
export async function saveMapping(
  company: Company,
  mappings: { mv_account_code: string; external_account_id: string }[],
) {
  const { backend, storeId, realmId } = company
  // Fetched before the transaction opens, so that the transaction doesn't wait for QuickBooks.
  const types = new Map((await listAccounts(company)).map(({ id, type }) => [id, type]))
  // An id that is not among the active accounts gets no type, and the insert below leaves its row
  // out.
  const rows = mappings.map(({ mv_account_code: code, external_account_id: id }) => ({
    code,
    id,
    type: types.get(id),
  }))
  return backend.database.transaction(async (inside) => {
    await inside.query('delete from app.quickbooks_accounts where store_id = $1 and realm_id = $2', [
      storeId,
      realmId,
    ])
    const savedRows = await inside.query(
      `insert into app.quickbooks_accounts (store_id, realm_id, account_id, external_id, external_type)
       select a.store_id, $2, a.id, m.id, m.type
       from jsonb_to_recordset($3::text::jsonb) m (code text, id text, type text)
       join chart_of_accounts a on a.store_id = $1 and a.account_code = m.code
       where m.type is not null on conflict do nothing returning account_id`,
      [storeId, realmId, JSON.stringify(rows)],
    )
    // If three rows are sent and one has an unknown code or id, only two are saved. Throwing then
    // undoes the delete as well, so the former mapping survives. An empty list passes, 0 against
    // 0, and clears the mapping.
    if (savedRows.length !== rows.length) {
      throw new HttpError(
        'invalid_request',
        'One of these accounts no longer exists. Refresh the mapping and save again.',
      )
    }
    await requeueJournal(inside, storeId)
    return { saved: savedRows.length }
  })
}
