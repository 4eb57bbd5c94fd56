import { useQuery } from '@tanstack/react-query'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'

const CHECK_INTERVAL_MS = 10 * 60_000

/** Whether the server's page starts another script than this one did, which is named after its content. */
async function isOutdated(): Promise<boolean> {
  const script = document.querySelector('script[type="module"][src]')?.getAttribute('src')
  const response = await fetch('/index.html', { cache: 'no-cache' })
  return script != null && response.ok && !(await response.text()).includes(script)
}

/** An update takes the scripts of the version that is open away, so pages that stay open for days have to be reloaded. */
export function NewVersionNotice() {
  const { data } = useQuery({
    queryKey: ['outdated'],
    queryFn: isOutdated,
    initialData: false,
    staleTime: CHECK_INTERVAL_MS / 10,
    refetchInterval: ({ state }) => !state.data && CHECK_INTERVAL_MS,
    refetchOnWindowFocus: true,
  })
  if (!data) return null
  return (
    <Notice
      className="m-2 shrink-0 print:hidden"
      title="A new version is ready"
      action={
        <Button size="sm" onClick={() => window.location.reload()}>
          Reload
        </Button>
      }
    >
      Save what you are working on, then reload the page. Until then, some things may not work.
    </Notice>
  )
}
