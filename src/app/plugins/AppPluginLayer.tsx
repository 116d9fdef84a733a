import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useState } from 'react';
import { redact } from '../../base/redact';
import { useAppPluginContext } from '../../stores';

/** The windows of the extension apps; they stay open while the pages of the class change. */
export const AppPluginLayer = observer(function AppPluginLayer() {
  const { activeAppPlugins, appPluginProperties, onShutdownAppPlugin } = useAppPluginContext();
  /** Apps may use the whiteboard, so its code comes with the first of them. */
  const [code, setCode] = useState<typeof import('./AppPluginHost')>();
  const apps = [...activeAppPlugins];
  const isAwaited = !code && apps.length > 0;
  /** The class goes on without them, and the next click tries again. */
  const giveUp = useEffectEvent((error: unknown) => {
    console.error('the apps could not be loaded', redact(error));
    for (const { appIdentifier } of apps) onShutdownAppPlugin(appIdentifier);
  });
  useEffect(() => {
    if (isAwaited) import('./AppPluginHost').then(setCode, giveUp);
  }, [isAwaited]);
  return (
    <div className="app-plugins">
      {code &&
        apps.map((app) => (
          <code.AppPluginHost key={app.appIdentifier} app={app} properties={appPluginProperties(app)} />
        ))}
    </div>
  );
});
