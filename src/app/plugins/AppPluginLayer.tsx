import { observer } from 'mobx-react-lite';
import { useAppPluginContext } from '../../stores';
import { AppPluginHost } from './AppPluginHost';

/** The windows of the extension apps; they stay open while the pages of the class change. */
export const AppPluginLayer = observer(function AppPluginLayer() {
  const { activeAppPlugins, appPluginProperties } = useAppPluginContext();
  return (
    <div className="app-plugins">
      {[...activeAppPlugins].map((app) => (
        <AppPluginHost key={app.appIdentifier} app={app} properties={appPluginProperties(app)} />
      ))}
    </div>
  );
});
