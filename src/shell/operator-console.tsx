import { Routes } from 'react-router'
import { OperatorConsoleRoutes } from '@/operator/operator-console-routes'

const routes = OperatorConsoleRoutes()

/** Everything below `/super`. It loads on demand, route table included. */
export default function OperatorConsole() {
  return <Routes>{routes}</Routes>
}
