import { Icon as Drawn, type LucideIconData, type LucideProps } from 'lucide-react';
import * as bringToFront from 'lucide-react/icons/bring-to-front';
import * as check from 'lucide-react/icons/check';
import * as chevronDown from 'lucide-react/icons/chevron-down';
import * as chevronUp from 'lucide-react/icons/chevron-up';
import * as copy from 'lucide-react/icons/copy';
import * as italic from 'lucide-react/icons/italic';
import * as layers from 'lucide-react/icons/layers-2';
import * as letterB from 'lucide-react/icons/letter-b';
import * as lock from 'lucide-react/icons/lock';
import * as lockOpen from 'lucide-react/icons/lock-open';
import * as sendToBack from 'lucide-react/icons/send-to-back';
import * as strikethrough from 'lucide-react/icons/strikethrough';
import * as trash from 'lucide-react/icons/trash';
import * as underline from 'lucide-react/icons/underline';

/** The module of an icon holds its shapes beside its component; the package's types name only the latter. */
const shapesOf = (module: object): LucideIconData => (module as { __iconData: LucideIconData }).__iconData;

export const ICONS = {
  bold: shapesOf(letterB),
  italic: shapesOf(italic),
  underline: shapesOf(underline),
  lineThrough: shapesOf(strikethrough),
  larger: shapesOf(chevronUp),
  smaller: shapesOf(chevronDown),
  check: shapesOf(check),
  lock: shapesOf(lock),
  unlock: shapesOf(lockOpen),
  order: shapesOf(layers),
  toFront: shapesOf(bringToFront),
  toBack: shapesOf(sendToBack),
  duplicate: shapesOf(copy),
  delete: shapesOf(trash),
};

export type IconName = keyof typeof ICONS;

/** Drawn in place, so that it takes the colour of the text around it. */
export const Icon = ({ name, ...props }: { name: IconName } & Omit<LucideProps, 'name' | 'ref'>) => (
  <Drawn icon={ICONS[name]} {...props} />
);

const PEN =
  'fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"';

/** The same icon for an image or a style. It is a `data:` address: no host is asked. */
export function iconURL(name: IconName): string {
  if (!Object.hasOwn(ICONS, name)) throw new Error(`there is no icon "${name}"`);
  const shapes = ICONS[name].node.map(([tag, { key: _key, ...attributes }]) => {
    const texts = Object.entries(attributes).map(([key, value]) => `${key}="${value as string}"`);
    return `<${tag} ${texts.join(' ')}/>`;
  });
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24" ${PEN}>${shapes.join('')}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
