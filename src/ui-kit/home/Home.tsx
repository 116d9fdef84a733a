import { type ComponentProps, useState } from 'react';
import { hosts } from '../../wire/settings';
import { classNames } from '../class-names';
import { Modal } from '../feedback/Modal';
import { ModalMask } from '../feedback/ModalMask';
import { transI18n } from '../i18n/translator';
import { Layout } from '../layout/layout';
import { Disclaimer } from './Disclaimer';
import type { HomeProps } from './home-props';
import { HomeAbout } from './HomeAbout';
import { HomeForm } from './HomeForm';
import { HomeHeader } from './HomeHeader';
import { HomePicture } from './HomePicture';

type HomePageProps = HomeProps & Omit<ComponentProps<'div'>, keyof HomeProps | 'children'>;

/** The page from which a tester enters a classroom. Its owner keeps the values. */
export function Home({
  roomId,
  userId,
  roomName,
  userName,
  scenario,
  role,
  duration,
  language,
  region,
  debug,
  version,
  SDKVersion,
  publishDate,
  onChangeRoomId,
  onChangeUserId,
  onChangeRoomName,
  onChangeUserName,
  onChangeScenario,
  onChangeRole,
  onChangeLanguage,
  onChangeRegion,
  onChangeDuration: _onChangeDuration,
  onChangeDebug: _onChangeDebug,
  onClick,
  className,
  ...rest
}: HomePageProps) {
  const place = { language, region, onChangeLanguage, onChangeRegion };
  const ids = { roomId, userId, onChangeRoomId, onChangeUserId };
  const names = { roomName, userName, onChangeRoomName, onChangeUserName };
  const choices = { scenario, role, onChangeScenario, onChangeRole };
  const [isAboutOpen, setAboutOpen] = useState(false);
  const [isDisclaimerOpen, setDisclaimerOpen] = useState(false);
  const isEnglish = language === 'en';
  const switchTo = (dialog: 'about' | 'disclaimer') => {
    setAboutOpen(dialog === 'about');
    setDisclaimerOpen(dialog === 'disclaimer');
  };
  const visit = (page: string) =>
    window.open(`${hosts.website}/${isEnglish ? 'en' : 'cn'}/${page}`, '_blank', 'noopener');
  return (
    <Layout {...rest} direction="col" className={classNames('home', className)}>
      <HomeHeader {...place} onAbout={() => switchTo('about')} />
      <div className="home-main">
        <div className="home-panel">
          <HomePicture />
          <HomeForm {...{ ...place, ...ids, ...names, ...choices, duration, debug, version, onClick }} />
        </div>
      </div>
      <ModalMask>
        {isAboutOpen && (
          <Modal title={transI18n('home.about')} width={366} onCancel={() => setAboutOpen(false)}>
            <HomeAbout
              {...{ version, SDKVersion, publishDate }}
              classroomVersion={version}
              onLookPrivate={() => visit('privacy-policy/')}
              onLookDeclare={() => switchTo('disclaimer')}
              onRegiste={() => visit('signup')}
            />
          </Modal>
        )}
        {isDisclaimerOpen && (
          <Modal
            title={transI18n('disclaimer.title')}
            modalType="back"
            width={560}
            style={{ height: isEnglish ? 475 : 370 }}
            onCancel={() => switchTo('about')}
          >
            <Disclaimer />
          </Modal>
        )}
      </ModalMask>
    </Layout>
  );
}
