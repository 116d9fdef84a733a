import { transI18n } from '../i18n/translator';
import { Select, type SelectProps } from '../inputs/Select';
import { LANGUAGES, REGIONS } from './choices';
import type { HomeLanguage, HomeProps, HomeRegion } from './home-props';

type Naming<V> = Pick<SelectProps<V>, 'prefix' | 'aria-label'>;

type LanguageSelectProps = Pick<HomeProps, 'language' | 'onChangeLanguage'> & Naming<HomeLanguage>;

export const LanguageSelect = ({ language, onChangeLanguage, ...name }: LanguageSelectProps) => (
  <Select
    {...name}
    placeholder={transI18n('home.language_placeholder')}
    options={LANGUAGES}
    value={language}
    onChange={onChangeLanguage}
  />
);

type RegionSelectProps = Pick<HomeProps, 'region' | 'onChangeRegion'> & Naming<HomeRegion>;

export const RegionSelect = ({ region, onChangeRegion, ...name }: RegionSelectProps) => (
  <Select
    {...name}
    placeholder={transI18n('home.region_placeholder')}
    options={REGIONS}
    value={region}
    onChange={onChangeRegion}
  />
);
