import { fireEvent, render, screen, within } from '@testing-library/react';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { isOperable } from './is-operable';
import { loadPinyin } from './pinyin';
import { Roster } from './Roster';
import type { RosterColumn, RosterRow } from './roster-props';
import { sortRosterRows } from './sort-roster-rows';

const person = (name: string, onPodium?: boolean): RosterRow => ({ uid: name, name, onPodium });

describe('the order of the rows', () => {
  beforeAll(loadPinyin);

  it.each([
    [
      'podium first, digits last',
      ['2x', '1abc', '张三', 'bob', '李四', 'Zed', 'Alice'],
      'Alice Zed bob 李四 张三 1abc 2x',
    ],
    ['a Chinese character sorts a mixed name before the plain one', ['Tom', 'Tom张'], 'Tom张 Tom'],
    ['all readings count, in the order of the dictionary', ['单', '丹', '但'], '丹 但 单'],
    ['a digit counts before Chinese characters too', ['1张', 'Zed'], 'Zed 1张'],
  ])('%s', (_, names, order) => {
    const sorted = sortRosterRows([...names.map((name) => person(name)), person('9 on podium', true)]);
    expect(sorted.map(({ name }) => name).join(' ')).toBe(`9 on podium ${order}`);
  });

  it('joins the readings of a name, with nothing for what has none', () => {
    expect(sortRosterRows([person('李 乐a')])[0]?.pinyinName).toBe('li,,le,yue,yao,lao,a');
  });
});

it.each<[role: string, key: RosterColumn['key'], own: boolean, onPodium: boolean, operable: boolean]>([
  ['teacher', 'kickOut', false, false, true],
  ['assistant', 'whiteboardGranted', false, false, true],
  ['teacher', 'micEnabled', false, false, false],
  ['teacher', 'micEnabled', false, true, true],
  ['teacher', 'stars', false, true, false],
  ['student', 'cameraEnabled', true, true, true],
  ['student', 'cameraEnabled', true, false, false],
  ['student', 'cameraEnabled', false, true, false],
  ['student', 'onPodium', true, true, false],
  ['invisible', 'micEnabled', true, true, false],
])('%s, %s (own row: %s, on the podium: %s): %s', (role, key, own, onPodium, operable) => {
  const row = { uid: own ? 'me' : 'other', name: '', onPodium };
  expect(isOperable({ role, localUserUuid: 'me' }, row, key)).toBe(operable);
});

it('stays open when Escape ends a word of an input method', () => {
  const close = vi.fn<() => void>();
  const { unmount } = render(<Roster role="teacher" dataSource={[]} onClose={close} />);
  const press = (isComposing: boolean) =>
    fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape', isComposing });
  press(true);
  expect(close).not.toHaveBeenCalled();
  press(false);
  expect(close).toHaveBeenCalledOnce();
  unmount();
});

it('reports the action and the user of a cell, and nothing for one that is grey', () => {
  const click = vi.fn<(action: string, uid: string) => void>();
  const rows = [person('amy', true), person('bob')];
  const { rerender } = render(<Roster role="teacher" dataSource={rows} onClick={click} />);
  screen.getAllByRole('button', { name: 'Microphone' }).forEach((cell) => fireEvent.click(cell));
  // Each says whose it is.
  for (const description of ['amy', 'bob'])
    fireEvent.click(screen.getByRole('button', { name: 'Kick', description }));
  expect(click.mock.calls).toEqual([
    ['mic', 'amy'],
    ['kickOut', 'amy'],
    ['kickOut', 'bob'],
  ]);
  rerender(<Roster role="student" dataSource={rows} onClick={click} />);
  expect(screen.queryByText('Kick')).toBeNull();
});

it('a second click at the same place means nobody whom the first has moved there', () => {
  const click = vi.fn<(action: string, uid: string) => void>();
  const roster = (...rows: RosterRow[]) => <Roster role="teacher" dataSource={rows} onClick={click} />;
  const { container, rerender } = render(roster(person('amy'), person('ben')));
  const press = (place: number, clientY: number) =>
    fireEvent.click(within(container).getAllByRole('button', { name: 'CoVideo' })[place]!, {
      detail: 1,
      clientY,
    });
  press(1, 60);
  rerender(roster(person('amy'), person('ben', true)));
  press(1, 60);
  expect(click.mock.calls).toEqual([['podium', 'ben']]);
  press(0, 20);
  press(1, 60);
  expect(click.mock.calls.slice(1)).toEqual([
    ['podium', 'ben'],
    ['podium', 'amy'],
  ]);
});
