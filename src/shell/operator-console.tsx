import { Route, Routes } from 'react-router'
import { OperatorConsoleRoutes } from '@/operator/operator-console-routes'
import NotFoundPage from './not-found-page'

const routes = OperatorConsoleRoutes()

/** Everything below `/super`. It loads on demand, route table included. */
export default function OperatorConsole() {
  return (
    <Routes>
      {routes}
      <Route path="*" element={<NotFoundPage />} />
    </Routes>
  )
}
