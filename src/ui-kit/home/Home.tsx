import { useState } from 'react';
import { hosts } from '../../wire/settings';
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

/** The page from which a tester enters a classroom. Its owner keeps the values. */
export function Home(props: HomeProps) {
  const { language, version, SDKVersion, publishDate } = props;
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
    <Layout direction="col" className="home">
      <HomeHeader {...props} onAbout={() => switchTo('about')} />
      <div className="home-main">
        <div className="home-panel">
          <HomePicture />
          <HomeForm {...props} />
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
