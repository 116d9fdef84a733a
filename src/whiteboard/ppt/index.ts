/**
 * Draws converted decks.
 *
 *     const deck = await loadPPT(packageUrl, uuid);
 *     <Slide data={await deck.loadSlide(0)} pptState={state} stateAdapter={host} />
 *
 * Each folder builds on those before it: xml/, style/, animation/, document/, geometry/, text/, media/,
 * shapes/, slide/. Two hosts show slides: bridge/ on the board, preview/ on their own. The first
 * screen must not load this file: who links against it is fetched later, with the first room or preview.
 */
export { loadPPT } from './document';
export { previewPPT } from './preview';
export {
  disabelAutoPlayKey,
  mainSequenceEventSourceId,
  playLastStepKey,
  RenderMode,
  sequenceIndexesKey,
  Slide,
} from './slide';
export { EmuToPt, EmuToPx, toNumber, toPt } from './style';
