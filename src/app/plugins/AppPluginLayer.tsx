import { observer } from 'mobx-react-lite';
import { type ComponentType, lazy, Suspense } from 'react';
import { redact } from '../../base/redact';
import { useAppPluginContext } from '../../stores';
import type { AppPluginHostProps } from './AppPluginHost';

/** Apps may use the whiteboard, so its code comes with them. Without it the class goes on, and they don't open. */
const AppPluginHost = lazy(async (): Promise<{ default: ComponentType<AppPluginHostProps> }> => {
  try {
    return { default: (await import('./AppPluginHost')).AppPluginHost };
  } catch (error) {
    console.error('the apps could not be loaded', redact(error));
    return { default: () => null };
  }
});

/** The windows of the extension apps; they stay open while the pages of the class change. */
export const AppPluginLayer = observer(function AppPluginLayer() {
  const { activeAppPlugins, appPluginProperties } = useAppPluginContext();
  return (
    <div className="app-plugins">
      {[...activeAppPlugins].map((app) => (
        <Suspense key={app.appIdentifier}>
          <AppPluginHost app={app} properties={appPluginProperties(app)} />
        </Suspense>
      ))}
    </div>
  );
});
