import type { ComponentType } from 'react';
import { Route, Routes } from 'react-router';
import { PageName, pathByPage, type RoutedPage } from './pages';

/** What stands on which page; each root brings its own, so that neither loads the other's pages. */
export type RoutesMap = Partial<Record<PageName, ComponentType>>;

const below = (path: string) => `${path.replace(/\/$/, '')}/*`;

/** Shows the page whose path the router's address begins with. */
export function RouteRenderer({ routesMap }: { routesMap: RoutesMap }) {
  const routed = Object.entries(routesMap).filter(([name]) => name !== PageName.Setting);
  return (
    <Routes>
      {routed.map(([name, Page]) => (
        <Route key={name} path={below(pathByPage[name as RoutedPage])} element={<Page />} />
      ))}
    </Routes>
  );
}
