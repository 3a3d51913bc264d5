import {
  createMemoryHistory,
  createRootRoute,
  createRoute,
  createRouter,
  lazyRouteComponent,
  redirect,
} from '@tanstack/react-router'
import { EMPTY_CANVAS_SEARCH, parseCanvasSearch } from './canvas-search.ts'
import { RootLayout } from './RootLayout.tsx'
import { RouteErrorScreen } from './RouteErrorScreen.tsx'
import { provideWorkspaceRouter } from './workspace-route.ts'

const rootRoute = createRootRoute({ component: RootLayout })

const indexRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: '/',
  beforeLoad: () => {
    throw redirect({ to: '/canvas', search: EMPTY_CANVAS_SEARCH })
  },
})

/** The layout draws its page itself, so that it stays while another page lies over it. */
const canvasRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: '/canvas',
  validateSearch: parseCanvasSearch,
})

const settingsRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: '/settings',
  component: lazyRouteComponent(() => import('../settings/index.ts'), 'SettingsPage'),
})

/** The window's address never changes: the routes live on a history of their own. */
export const appRouter = createRouter({
  routeTree: rootRoute.addChildren([indexRoute, canvasRoute, settingsRoute]),
  history: createMemoryHistory({ initialEntries: ['/canvas'] }),
  defaultErrorComponent: RouteErrorScreen,
})

let canvasSearch = {}
appRouter.subscribe('onResolved', ({ toLocation }) => {
  if (toLocation.pathname === '/canvas') canvasSearch = parseCanvasSearch(toLocation.search)
})
provideWorkspaceRouter({
  search: () => canvasSearch,
  show: (search, { replace }) => appRouter.navigate({ to: '/canvas', search, replace }),
})

declare module '@tanstack/react-router' {
  interface Register {
    router: typeof appRouter
  }
}
