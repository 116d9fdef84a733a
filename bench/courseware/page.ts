import { createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { loadPPT } from '../../src/whiteboard/ppt/document';
import { Slide, type SlideStateAdapter } from '../../src/whiteboard/ppt/slide';
import { hosts } from '../../src/wire/settings';
import '../../tests/files/in-page';

declare global {
  /** Ms from the wish to see the deck until its first slide stands, with its photograph. */
  function showFirstSlide(taskUuid: string): Promise<number>;
}

const nextFrame = () => new Promise(requestAnimationFrame);

globalThis.showFirstSlide = async (taskUuid) => {
  const box = document.body.appendChild(document.createElement('div'));
  const photograph = new Promise((resolve) => box.addEventListener('load', resolve, true));
  const begin = performance.now();
  const deck = await loadPPT(`${hosts.conversionCdn}/dynamicConvert/${taskUuid}`, taskUuid);
  const stateAdapter: SlideStateAdapter = { setState() {} };
  createRoot(box).render(createElement(Slide, { data: await deck.loadSlide(0), stateAdapter }));
  await photograph;
  await nextFrame();
  return performance.now() - begin;
};
