/*
 * Loading the whiteboard after `own-mobx` must leave mobx's global state the same object.
 */
import { _getGlobalState } from 'mobx';
import { expect, it } from 'vitest';
import './own-mobx';

it('is done once: stores that a page has already keep their mobx when the whiteboard loads', async () => {
  const before = _getGlobalState();
  await import('../whiteboard/index');
  expect(_getGlobalState()).toBe(before);
});
