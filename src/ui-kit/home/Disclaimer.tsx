import { hosts } from '../../wire/settings';
import { transI18n } from '../i18n/translator';

export function Disclaimer() {
  return (
    <div className="disclaimer">
      <p>{transI18n('disclaimer.content-a')}</p>
      <p>{transI18n('disclaimer.content-b')}</p>
      <p>{transI18n('disclaimer.content-c')}</p>
      <footer>{hosts.website.replace(/^https?:\/\//, '')}</footer>
    </div>
  );
}
