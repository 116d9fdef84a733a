import { useState } from 'react';
import { HashRouter } from 'react-router';
import type { GlobalStorage } from '../services/storage';
import { HomeStoreContext } from './pages/home/context';
import { HomePage } from './pages/home/HomePage';
import { HomeStore } from './pages/home/home-store';
import { LaunchPage } from './pages/launch/LaunchPage';
import { RecordTestPage } from './pages/record/RecordTestPage';
import { RouteRenderer, type RoutesMap } from './RouteRenderer';

const routesMap: RoutesMap = {
  launch: LaunchPage,
  test_record: RecordTestPage,
  test_home: HomePage,
};

declare global {
  // eslint-disable-next-line no-var
  var demo: HomeStore;
}

/** The application's own page. Its route stands in the fragment, so that it works from any path. */
export function TestAppRoot({ storage }: { storage: GlobalStorage }) {
  const [store] = useState(() => (globalThis.demo = new HomeStore(storage)));
  return (
    <HomeStoreContext value={store}>
      <HashRouter>
        <RouteRenderer routesMap={routesMap} />
      </HashRouter>
    </HomeStoreContext>
  );
}
