import type { TestBackend } from './backend.ts'

/** Posts JSON to a path of the backend under a session token, and returns the status and the parsed body. */
export async function postAs(
  backend: TestBackend,
  token: string,
  path: string,
  body: object = {},
  storeContext = '*',
) {
  const response = await backend.fetch(`http://merovant.test/${path}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'x-store-context': storeContext },
    body: JSON.stringify(body),
  })
  const text = await response.text()
  return { status: response.status, headers: response.headers, body: text ? JSON.parse(text) : null }
}
