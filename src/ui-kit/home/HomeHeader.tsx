import { Button } from '../base/Button';
import { transI18n } from '../i18n/translator';
import { Select } from '../inputs/Select';
import { LayoutHeader } from '../layout/layout';
import { LANGUAGES, REGIONS } from './choices';
import type { HomeProps } from './home-props';
import { Logo } from './Logo';

type HomeHeaderProps = Pick<HomeProps, 'language' | 'region' | 'onChangeLanguage' | 'onChangeRegion'> & {
  onAbout: () => void;
};

export function HomeHeader({ language, region, onChangeLanguage, onChangeRegion, onAbout }: HomeHeaderProps) {
  return (
    <LayoutHeader className="home-header">
      <Logo size={28} />
      <h1 className="home-title">{transI18n('home.header-left-title')}</h1>
      <div className="home-choice home-region">
        {transI18n('home.region')}
        <Select
          aria-label={transI18n('home.region')}
          placeholder={transI18n('home.region_placeholder')}
          options={REGIONS}
          value={region}
          onChange={onChangeRegion}
        />
      </div>
      <div className="home-choice home-language">
        {transI18n('home.language')}
        <Select
          aria-label={transI18n('home.language')}
          placeholder={transI18n('home.language_placeholder')}
          options={LANGUAGES}
          value={language}
          onChange={onChangeLanguage}
        />
      </div>
      <Button type="ghost" className="home-about-link" onClick={onAbout}>
        {transI18n('home.about')}
      </Button>
    </LayoutHeader>
  );
}
