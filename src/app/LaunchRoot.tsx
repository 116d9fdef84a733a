import { useEffect } from 'react';
import { MemoryRouter } from 'react-router';
import { preloadBoard, useGlobalContext, useStorageSWContext } from '../stores';
import { ClassroomRoot, I18nProvider, OrvanaCSSBasement, Rules } from '../ui-kit';
import { PretestPage } from './pages/pretest/PretestPage';
import { AppPluginLayer } from './plugins/AppPluginLayer';
import { BigClassRoomPage, MidClassRoomPage, OneToOneRoomPage } from './rooms';
import { RouteRenderer, type RoutesMap } from './RouteRenderer';
import { classroomRules } from './styles';
import { SoundNotice, ToastContainer } from './toasts';

const routesMap: RoutesMap = {
  pretest: PretestPage,
  '1v1': OneToOneRoomPage,
  small: MidClassRoomPage,
  big: BigClassRoomPage,
};

/** A launched classroom. Its pages have a router of their own: the host page's address stays as it is. */
export function LaunchRoot() {
  const { mainPath, language, params } = useGlobalContext();
  const { orvanaPennetAppId } = params.config;
  useStorageSWContext();
  // The line has nothing else to do during the device test.
  useEffect(() => preloadBoard(orvanaPennetAppId), [orvanaPennetAppId]);
  return (
    <ClassroomRoot lang={language} className="bounded">
      <OrvanaCSSBasement />
      <Rules>{classroomRules}</Rules>
      <I18nProvider language={language}>
        <MemoryRouter initialEntries={[mainPath]}>
          <RouteRenderer routesMap={routesMap} />
        </MemoryRouter>
        <AppPluginLayer />
        <ToastContainer />
        <SoundNotice />
      </I18nProvider>
    </ClassroomRoot>
  );
}
