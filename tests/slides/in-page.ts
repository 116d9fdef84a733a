import * as whiteboard from '../../src/whiteboard';

declare global {
  // eslint-disable-next-line no-var
  var tavla: typeof whiteboard;
}

globalThis.tavla = whiteboard;
