import { Route, Routes } from 'react-router'
import { AgencyRoutes } from '@/agency/agency-routes'
import NotFoundPage from './not-found-page'

const routes = AgencyRoutes()

/** Everything below `/agency` but the invitation page. It loads on demand, route table included. */
export default function AgencyConsole() {
  return (
    <Routes>
      {routes}
      <Route path="*" element={<NotFoundPage />} />
    </Routes>
  )
}
