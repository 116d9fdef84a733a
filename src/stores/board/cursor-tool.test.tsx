/*
 * Renders a pointer's label to static markup, once with a proper name and once with a record in
 * its place.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, it } from 'vitest';
import type { MemberDisplayer } from '../../whiteboard/types';
import { CursorTool } from './cursor-tool';

it.each<[cursorName: unknown, shown: RegExp]>([
  ['amy', />amy</],
  [{ forged: true }, /^$/],
])("a member's name of %j breaks nobody's board", (cursorName, shown) => {
  const member = {
    information: { payload: { cursorName } },
    memberState: { strokeColor: [1, 2, 3] },
  } as unknown as MemberDisplayer;
  // For the record, the pattern demands empty markup, so nothing was rendered.
  expect(renderToStaticMarkup(new CursorTool().render(member, { right: 300, below: 40 }))).toMatch(shown);
});
