import { observer } from 'mobx-react-lite';
import type { KeyboardEvent } from 'react';
import {
  ClassroomRoot,
  Home,
  HOME_NAME,
  type HomeRegion,
  I18nProvider,
  OrvanaCSSBasement,
} from '../../../ui-kit';
import { engineVersion } from './engine-version';
import { type HomeForm, roomUuidOf, userUuidOf } from './launch-option';
import { useHomeForm } from './useHomeForm';

/** Two words and the Enter key open a class. Once both choices are made, the form handles the key itself. */
function isQuickEntry({ roomName, userName, role, scenario }: HomeForm, event: KeyboardEvent): boolean {
  const isTyping = event.target instanceof HTMLInputElement && !event.nativeEvent.isComposing;
  const areNamesValid = HOME_NAME.test(roomName) && HOME_NAME.test(userName);
  return event.key === 'Enter' && isTyping && areNamesValid && !(role && scenario);
}

/** Stands in for a host page: it knows who enters which class, and gets the token. */
export const HomePage = observer(function HomePage() {
  const { form, change, changeLanguage, changeRegion, enter } = useHomeForm();
  return (
    <ClassroomRoot lang={form.language} onKeyDown={(event) => isQuickEntry(form, event) && void enter()}>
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
