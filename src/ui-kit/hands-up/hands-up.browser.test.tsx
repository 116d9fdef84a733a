import { cleanup, fireEvent, render } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ClassroomRoot, HandsUpManager, OrvanaCSSBasement } from '..';

afterEach(cleanup);

/** A hand goes with its answer, as in a class. */
function Hands({ names }: { names: string[] }) {
  const [waiting, setWaiting] = useState(names);
  return (
    <ClassroomRoot style={{ width: 600, height: 400, paddingTop: 300 }}>
      <OrvanaCSSBasement />
      <HandsUpManager
        processUserCount={waiting.length}
        studentList={waiting.map((name) => ({ userUuid: name, userName: name, coVideo: false }))}
        onClick={(_action, { userName }) => setWaiting((all) => all.filter((name) => name !== userName))}
      />
    </ClassroomRoot>
  );
}

const accept = (index: number) => page.getByRole('button', { name: 'accept' }).nth(index);

it('keeps the list of hands open while some are up, whichever was answered', async () => {
  render(<Hands names={['amy', 'ben', 'cat']} />);
  await userEvent.hover(page.getByRole('button', { name: 'Raise Hand' }));
  await userEvent.click(accept(0));
  await expect.element(page.getByText('amy')).not.toBeInTheDocument();
  // The pointer is above the list now; one that follows the pointer would have gone by then.
  await new Promise((resolve) => setTimeout(resolve, 500));
  // The last row is another student's after the first click. A second one at the same place doesn't mean him.
  for (const row of [1, 0]) fireEvent.click(accept(row).element(), { detail: 1 });
  await expect.element(page.getByText('cat')).not.toBeInTheDocument();
  await expect.element(page.getByText('ben')).toBeVisible();
  await userEvent.click(accept(0));
  await expect.poll(() => document.querySelector('.hands-up-list')).toBeNull();
  expect(document.activeElement).toBe(page.getByRole('button', { name: 'Raise Hand' }).element());
});

const hands = (...names: string[]) => (
  <ClassroomRoot style={{ width: 600, height: 400, paddingTop: 300 }}>
    <HandsUpManager studentList={names.map((name) => ({ userUuid: name, userName: name, coVideo: false }))} />
  </ClassroomRoot>
);

it('closes the list with the last hand, whoever took it down: the next one would open it over the board', async () => {
  const { rerender } = render(hands('amy'));
  const card = page.getByRole('button', { name: 'Raise Hand' });
  await userEvent.hover(card);
  await expect.element(page.getByText('amy')).toBeVisible();
  rerender(hands());
  await userEvent.unhover(card);
  await new Promise((resolve) => setTimeout(resolve, 300));
  rerender(hands('ben'));
  expect(document.querySelector('.hands-up-list')).toBeNull();
});

it('shows the next hand to the mouse that rests on the card, not after a tap', async () => {
  const { rerender } = render(hands('amy'));
  const card = page.getByRole('button', { name: 'Raise Hand' });
  await userEvent.hover(card);
  await expect.element(page.getByText('amy')).toBeVisible();
  rerender(hands());
  rerender(hands('ben'));
  await expect.element(page.getByText('ben')).toBeVisible();
  // Its ":hover" stays behind.
  fireEvent.pointerEnter(card.element(), { pointerType: 'touch' });
  rerender(hands());
  rerender(hands('cat'));
  await expect.poll(() => document.querySelector('.hands-up-list')).toBeNull();
});
