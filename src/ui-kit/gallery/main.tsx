import type { ComponentType } from 'react';
import { createRoot } from 'react-dom/client';
import { I18nProvider } from '..';
import { GalleryPage } from './GalleryPage';
import hostRules from './host-page.css?inline';

/**
 * All widgets with their states, one file in `sections` for each family.
 * Start `npx vite` and open /src/ui-kit/gallery/. In the address, `section=dialogs` shows one family alone,
 * `language=zh` the Chinese texts, and `host` puts the kit into a page whose own styles would break it.
 */
const query = new URLSearchParams(location.search);
const wanted = query.get('section');

const sections = Object.entries(
  import.meta.glob<{ default: ComponentType }>('./sections/*.tsx', { eager: true }),
)
  .map(([file, { default: Section }]) => ({ name: file.replace(/^.*\/|\.tsx$/g, ''), Section }))
  .filter(({ name }) => !wanted || name === wanted);

createRoot(document.getElementById('root')!).render(
  <>
    {query.has('host') && <style>{hostRules}</style>}
    <GalleryPage>
      <I18nProvider language={query.get('language') ?? 'en'}>
        {sections.map(({ name, Section }) => (
          <Section key={name} />
        ))}
      </I18nProvider>
    </GalleryPage>
  </>,
);
