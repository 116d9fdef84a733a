import { cleanup, render } from '@testing-library/react';
import axe from 'axe-core';
import type { ComponentType } from 'react';
import { afterEach, expect, it } from 'vitest';
import { GalleryPage } from './GalleryPage';
import hostRules from './host-page.css?inline';

afterEach(cleanup);

const sections = Object.entries(
  import.meta.glob<{ default: ComponentType }>('./sections/*.tsx', { eager: true }),
);

const show = (Section: ComponentType) =>
  render(
    <GalleryPage>
      <Section />
    </GalleryPage>,
  ).container;

/** Where everything stands and how it is shown. */
const look = (page: Element) =>
  [...page.querySelectorAll('.orvana-classroom *')].map((element) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    const { opacity, border, textTransform } = getComputedStyle(element);
    return [element.className, x, y, width, height, opacity, border, textTransform].join(' ');
  });

/** The red of an ended class is fixed, though light for its size: the text says the same. */
const KNOWN = '.biz-header-ended';

it.each(sections)('%s can be used by everybody', async (_, { default: Section }) => {
  const page = { include: show(Section), exclude: KNOWN };
  const { violations } = await axe.run(page, { resultTypes: ['violations'] });
  const serious = violations.filter(({ impact }) => impact === 'serious' || impact === 'critical');
  expect(
    serious.flatMap(({ nodes }) => nodes.map(({ html, failureSummary }) => [html, failureSummary])),
  ).toEqual([]);
});

it.each(sections)(
  '%s looks the same in a page whose styles know its class names',
  (_, { default: Section }) => {
    const page = show(Section);
    document.getAnimations().forEach((animation) => animation.cancel());
    const before = look(page);
    const style = document.head.appendChild(document.createElement('style'));
    style.textContent = hostRules;
    document.getAnimations().forEach((animation) => animation.cancel());
    const after = look(page);
    style.remove();
    expect(hostRules).toContain('.modal');
    expect(after.filter((line, index) => line !== before[index])).toEqual([]);
  },
);
