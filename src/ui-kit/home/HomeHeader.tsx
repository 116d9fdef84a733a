import { Button } from '../base/Button';
import { transI18n } from '../i18n/translator';
import { LayoutHeader } from '../layout/layout';
import type { HomeProps } from './home-props';
import { Logo } from './Logo';
import { LanguageSelect, RegionSelect } from './PlaceSelects';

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
        <RegionSelect {...{ region, onChangeRegion }} aria-label={transI18n('home.region')} />
      </div>
      <div className="home-choice home-language">
        {transI18n('home.language')}
        <LanguageSelect {...{ language, onChangeLanguage }} aria-label={transI18n('home.language')} />
      </div>
      <Button type="ghost" className="home-about-link" onClick={onAbout}>
        {transI18n('home.about')}
      </Button>
    </LayoutHeader>
  );
}
