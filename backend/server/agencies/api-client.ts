/*
 * Switches an agency's public API specification on or off and stores the texts it shows. The
 * caller's right to change the integrations section is checked first; then `enabled` picks one of
 * three paths: true publishes, false clears the flag, and null or absent saves the texts.
 * Publishing sets the flag and queues the mail through the same transaction, so a failure in
 * either leaves the agency unpublished and a later call can try again.
 */
import { z } from 'zod'
import { type EdgeCall, HttpError, parseBody, requireUserId } from '../edge-function.ts'
import { queueMail } from '../mail/mail.jobs.ts'
import { renderMail } from '../mail/mail-template.ts'
import { agencyOfCaller } from './agency-of-caller.ts'
import { agencySender } from './agency-sender.ts'

/**
 * Without the protocol pattern a URL of another scheme, such as mailto:, would pass too, and these
 * values end up as links in the published document.
 */
const webAddress = z.url({ protocol: /^https?$/, error: 'Enter a full web address.' }).max(2000)

/**
 * A key left out counts as null: JSON drops it, and jsonb_populate_record fills the column with
 * null. A caller who wants to keep a text must therefore send it again.
 */
const textsSchema = z.object({
  api_title: z.string().max(200).nullish(),
  api_description: z.string().max(10_000).nullish(),
  support_email: z.email('Enter a valid email address.').max(320).nullish(),
  support_url: webAddress.nullish(),
  terms_url: webAddress.nullish(),
  keys_location: z.string().max(500).nullish(),
  package_name: z
    .string()
    .regex(/^(@[a-z0-9][\w.-]{0,60}\/)?[a-z0-9][\w.-]{0,60}$/, 'This is not a package name.')
    .nullish(),
})

/**
 * The backslashes before `${{` leave those expressions for GitHub to fill in when the workflow
 * runs. The run number makes each run's version new, as npm refuses a version that exists: run 7
 * publishes 1.0.7. The sed call cuts `https:` off the registry's address, because npm keys its
 * tokens by the rest.
 */
const publishingWorkflow = (specUrl: string, packageName: string) => `name: Publish the client library
on: workflow_dispatch
jobs:
  publish:
    runs-on: ubuntu-latest
    steps:
      - uses: actions/setup-node@v4
        with:
          node-version: 20
      - run: >
          npx --yes @openapitools/openapi-generator-cli generate -i ${specUrl} -g typescript-fetch -o client
          --additional-properties=npmName=${packageName},npmVersion=1.0.\${{ github.run_number }}
      - working-directory: client
        env:
          NPM_TOKEN: \${{ secrets.NPM_TOKEN }}
        run: |
          npm install
          npm config set "$(npm config get registry | sed 's/^https://'):_authToken" "$NPM_TOKEN"
          npm publish --access public
`

/** Mails the caller the specification's address and the workflow, unless it was on already. */
async function publish(call: EdgeCall, agencyId: string) {
  const { origin, letterhead } = await agencySender(call.backend, agencyId)
  const specUrl = `${origin}/v1/openapi.json`
  await call.backend.database.transaction(async (inside) => {
    // Both tables are picked by id, so the join without a condition gives one row at most.
    const [agency] = await inside.query<{ host: string | null; slug: string; email: string }>(
      'select app.agency_api_host(a.id) as host, a.slug, u.email from agencies a, users u where a.id = $1 and u.id = $2',
      [agencyId, requireUserId(call)],
    )
    // Thrown inside the transaction and before the first write, so the flag stays as it was.
    if (!agency?.host)
      throw new HttpError('not_configured', 'This becomes available once your API domain is set up.', 409)
    // Returns a row only if this call turned the flag on: a new row is inserted, one with false or
    // null is updated, and one that is true already matches nothing. Of two calls at once, the
    // second waits for the first and then finds true, so a single mail goes out.
    const [switchedClient] = await inside.query<{ package_name: string | null }>(
      `insert into agency_api_clients as c (agency_id, enabled) values ($1, true)
       on conflict (agency_id) do update set enabled = true where c.enabled is not true returning package_name`,
      [agencyId],
    )
    if (!switchedClient) return
    // With no package name saved, the slug `acme` gives `acme-api`.
    const workflow = publishingWorkflow(specUrl, switchedClient.package_name ?? `${agency.slug}-api`)
    await queueMail(
      inside,
      renderMail({
        ...letterhead,
        to: agency.email,
        subject: 'Your API specification is published',
        text: [
          'Your specification is served at the address below, and stays current on its own.',
          'To publish a client library under your own name, put the attached workflow in .github/workflows of a repository of yours, add your npm token as the secret NPM_TOKEN, and run it.',
        ],
        button: { label: 'Open the specification', url: specUrl },
        attachments: [
          {
            filename: 'publish-client.yml',
            contentType: 'application/yaml',
            base64: Buffer.from(workflow).toString('base64'),
          },
        ],
      }),
    )
  })
}

/** With `enabled` it changes only the flag. Without, it replaces the texts, and a null one goes back to its default. */
export async function setApiClient(call: EdgeCall) {
  const agencyId = await agencyOfCaller(call, call.body.agency_id, 'integrations', { writing: true })
  const { database } = call.backend
  // Read apart from the texts, which are neither checked nor saved when a flag comes with them.
  const { enabled } = parseBody(call, z.object({ enabled: z.boolean().nullish() }))
  // A null package_name is the exception among the texts: the coalesce keeps the stored one.
  if (enabled) await publish(call, agencyId)
  else if (enabled === false)
    await database.query('update agency_api_clients set enabled = false where agency_id = $1', [agencyId])
  else
    await database.query(
      `insert into agency_api_clients as c (agency_id, api_title, api_description, support_email, support_url,
         terms_url, keys_location, package_name)
       select $1, api_title, api_description, support_email, support_url, terms_url, keys_location, package_name
       from jsonb_populate_record(null::agency_api_clients, $2::text::jsonb)
       on conflict (agency_id) do update set api_title = excluded.api_title, api_description = excluded.api_description,
         support_email = excluded.support_email, support_url = excluded.support_url, terms_url = excluded.terms_url,
         keys_location = excluded.keys_location, package_name = coalesce(excluded.package_name, c.package_name)`,
      [agencyId, JSON.stringify(parseBody(call, textsSchema))],
    )
  return { ok: true }
}
