// First: this page has stores before it loads a classroom.
import './base/own-mobx';
import { createRoot } from 'react-dom/client';
import { TestAppRoot } from './app/TestAppRoot';
import './infra/api';
import { eduSDKApi } from './services/edu-sdk-api';
import { homeApi } from './services/home-api';
import { GlobalStorage } from './services/storage';
import { hosts, localServices } from './wire/settings';

/** The application's own page: it stands in for a host page. */
const storage = new GlobalStorage();
storage.useSessionStorage();

const { appId } = localServices();
eduSDKApi.updateConfig({ sdkDomain: hosts.developmentRestDomain, appId });
homeApi.updateConfig({ appId });

createRoot(document.getElementById('root')!).render(<TestAppRoot storage={storage} />);
