/*
 * Puts the whiteboard package and React's createElement on globalThis, where functions evaluated
 * in the page can reach them.
 */
import { createElement as create } from 'react';
import * as whiteboard from '../../src/whiteboard';

declare global {
  // eslint-disable-next-line no-var
  var tavla: typeof whiteboard;
  // eslint-disable-next-line no-var
  var createElement: typeof create;
}

globalThis.tavla = whiteboard;
globalThis.createElement = create;
