import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { onTestFinished } from 'vitest';
import { loadSlide, type PackageSource } from '../../document/testing/package';
import { Slide, type SlideStateAdapter } from '../../slide';

/** Draws a slide at the page's top left until the test ends. */
export async function show(source: PackageSource, adapter: Partial<SlideStateAdapter> = {}, index = 0) {
  const data = await loadSlide(source, index);
  const stage = document.body.appendChild(document.createElement('div'));
  Object.assign(stage.style, { position: 'fixed', left: 0, top: 0 });
  const root = createRoot(stage, { onCaughtError() {} });
  flushSync(() => root.render(<Slide data={data} stateAdapter={{ setState() {}, ...adapter }} />));
  onTestFinished(() => {
    root.unmount();
    stage.remove();
  });
  const all = (selector: string) => [...stage.querySelectorAll<HTMLElement>(selector)];
  return {
    all,
    shape: (id: number, inside = '') => all(`[data-sp-id="${id}"] ${inside}`)[0]!,
    /** The innermost element with just this text. */
    text: (words: string) => all('span').findLast((span) => span.textContent === words)!,
  };
}

/** Left, top, width and height on the page, in whole pixels. */
export function boxOf(element: Element): number[] {
  const { x, y, width, height } = element.getBoundingClientRect();
  return [x, y, width, height].map((value) => Math.round(value) + 0);
}
