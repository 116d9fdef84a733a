import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { loadPPT, type PptDocument } from '../../src/whiteboard/ppt/document';
import { RenderMode, Slide } from '../../src/whiteboard/ppt/slide';
import { EmuToPx } from '../../src/whiteboard/ppt/style';

// The page of `npm run slide-pictures`: it shows one slide at a time, as the script asks.

const stage = document.body.appendChild(document.createElement('div'));
const root = createRoot(stage);
let deck: PptDocument;

const nextFrame = () => new Promise(requestAnimationFrame);

async function picturesLoaded(): Promise<void> {
  const pictures = [...stage.querySelectorAll('img, image')].map((element) =>
    Object.assign(new Image(), { src: element.getAttribute('src') ?? element.getAttribute('href') }),
  );
  await Promise.allSettled([document.fonts.ready, ...pictures.map((picture) => picture.decode())]);
  // A tiled picture is laid out when its size is known, and painted a frame later.
  await nextFrame();
  await nextFrame();
}

/** Gives the height of the deck's slides at this width. */
async function openDeck(url: string, uuid: string, width: number): Promise<number> {
  deck = await loadPPT(url, uuid);
  const scale = (width * EmuToPx) / deck.width;
  Object.assign(stage.style, { position: 'fixed', left: 0, top: 0, transformOrigin: '0 0', scale });
  return Math.round((width * deck.height) / deck.width);
}

async function showSlide(index: number): Promise<void> {
  const data = await deck.loadSlide(index);
  const still = { stateAdapter: { setState() {} }, renderMode: RenderMode.Preview };
  flushSync(() => root.render(<Slide key={`${data.uuid}-${index}`} data={data} {...still} />));
  await picturesLoaded();
}

Object.assign(globalThis, { openDeck, showSlide });
