import { Routes } from 'react-router'
import { AgencyRoutes } from '@/agency/agency-routes'

const routes = AgencyRoutes()

/** Everything below `/agency` but the invitation page. It loads on demand, route table included. */
export default function AgencyConsole() {
  return <Routes>{routes}</Routes>
}
