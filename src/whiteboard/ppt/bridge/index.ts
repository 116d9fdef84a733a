/**
 * Slides on the board. A scene whose background has a "pptx:" address is drawn as a slide, and the steps and
 * media of all slides live in the room's global state. Of the renderer only types may be imported here: it
 * is handed over.
 */
export { createDynamicPpt, type DynamicPptImplement, type DynamicPptOptions } from './dynamic-ppt';
export type { PptRenderer } from './slide-loader';
