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

// A finger that pulls down or swipes would load the page anew or lead back, out of the class. In a frame, the rule would
// keep the page around it from scrolling.
if (window === window.top) document.documentElement.style.overscrollBehavior = 'none';
