import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { ApplianceNames } from '../contract';
import { LocalBoard } from './testing/local-board';

it('draws', async () => {
  const element = document.createElement('div');
  element.style.cssText =
    'width: 800px; height: 600px; position: absolute; left: 0; top: 0; background: #fff';
  document.body.append(element);
  const board = new LocalBoard(element);
  board.useTool(ApplianceNames.rectangle);
  board.board.onMouseDown({ x: -100, y: -100 });
  board.board.onMouseMove({ x: 0, y: 20 });
  board.board.onMouseMove({ x: 50, y: 50 });
  board.board.onMouseUp({ x: 50, y: 50 });
  await new Promise((resolve) => setTimeout(resolve, 300));
  await page.screenshot({ path: '/tmp/display-scratch/first.png' });
  expect(board.board.scene.components.length).toBe(1);
});
