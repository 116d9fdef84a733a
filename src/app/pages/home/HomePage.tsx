import { observer } from 'mobx-react-lite';
import { ClassroomRoot, Home, type HomeRegion, I18nProvider, OrvanaCSSBasement } from '../../../ui-kit';
import { engineVersion } from './engine-version';
import { roomUuidOf, userUuidOf } from './launch-option';
import { useHomeForm } from './useHomeForm';

/** Stands in for a host page: it knows who enters which class, and gets the token. */
export const HomePage = observer(function HomePage() {
  const { form, change, changeLanguage, changeRegion, enter } = useHomeForm();
  return (
    <ClassroomRoot lang={form.language} className="bounded">
      <OrvanaCSSBasement />
      <I18nProvider language={form.language}>
        <Home
          {...form}
          region={form.region as HomeRegion}
          roomId={roomUuidOf(form)}
          userId={userUuidOf(form)}
          version={OrvanaEduSDK.version}
          SDKVersion={engineVersion()}
          publishDate="2021-07-04"
          onChangeRegion={changeRegion}
          onChangeLanguage={changeLanguage}
          onChangeRole={(role) => change({ role })}
          onChangeScenario={(scenario) => change({ scenario })}
          onChangeRoomName={(roomName) => change({ roomName })}
          onChangeUserName={(userName) => change({ userName })}
          onClick={enter}
        />
      </I18nProvider>
    </ClassroomRoot>
  );
});
