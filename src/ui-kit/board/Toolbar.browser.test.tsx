/*
 * Tries the board's tools in a real browser, where focus, hover, layout and scrolling are those of
 * the page. Each test renders its controls through one helper and finds them by role and name, as
 * a user would. Assertions that wait are used where a panel, a tooltip or a debounced shadow needs
 * time to settle.
 */
import { cleanup, fireEvent, render } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import {
  ClassroomRoot,
  Colors,
  IconButton,
  Modal,
  ModalMask,
  OrvanaCSSBasement,
  Pens,
  type Tool,
  Toolbar,
  ZoomController,
} from '..';

// Queries search the whole page, so a board left from the test before would answer them too.
afterEach(cleanup);

/** Ms. A text that is to come beside a control is there by then. */
const TIP_DELAY = 300;

const tools = ['selector', 'pencil', 'text', 'eraser', 'move', 'tools'].map((name): Tool => ({
  value: name,
  label: `scaffold.${name}`,
  icon: 'pen',
  hover: true,
}));

/**
 * The height decides whether a bar fits: six tools need 6 * 38 + 52 = 280 pixels, which 400 holds
 * and 200 doesn't.
 */
const board = (content: React.ReactNode, height = 400) =>
  render(
    <ClassroomRoot style={{ height }}>
      <OrvanaCSSBasement />
      {content}
    </ClassroomRoot>,
  );

/**
 * Without exact, a name would also match as part of a longer one.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

it('opens the pens under the pointer and closes them on choice', async () => {
  const choose = vi.fn<(pen: string) => void>();
  board(<Pens label="Pens" isActive onClick={choose} />);
  await button('Pens').click();
  // The tool is active already, so the first press only opens the panel.
  expect(choose).not.toHaveBeenCalled();
  await button('Rectangle').click();
  expect(choose.mock.calls).toEqual([['square']]);
  await expect.element(button('Rectangle')).not.toBeInTheDocument();
});

it('lets the keyboard into the pens and back', async () => {
  const choose = vi.fn<(pen: string) => void>();
  board(<Pens label="Pens" isActive onClick={choose} />);
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(button('Pencil')).toHaveFocus();
  await expect.element(page.getByRole('tooltip', { name: 'Pencil' })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Pens')).toHaveFocus();
  // The arrow opens the closed panel from its button just as Enter does.
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(button('Pencil')).toHaveFocus();
  // Tab moves from Pencil to the second pen, the rectangle, hence 'square' below.
  await userEvent.keyboard('{Tab}{Enter}');
  expect(choose.mock.calls).toEqual([['square']]);
  await expect.element(button('Pens')).toHaveFocus();
});

it('opens the colours with the width that was last chosen there', async () => {
  board(<Colors label="Colors" colorSliderDefault={4} />);
  const slider = page.getByRole('slider');
  await userEvent.keyboard('{Tab}{Enter}');
  await expect.element(slider).toHaveFocus();
  // One step to the right makes 4 into 5, and Escape then takes the slider out of the page.
  await userEvent.keyboard('{ArrowRight}{Escape}');
  await expect.element(slider).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  // The slider is a new element now, so the 5 shows that the width was kept outside it.
  await expect.element(slider).toHaveAttribute('aria-valuenow', '5');
});

it.each(['touch', 'pen'])('keeps the colours open behind a %s, not behind the mouse', async (hand) => {
  board(<Colors label="Colors" />);
  await button('Colors').click();
  await expect.element(button('Blue')).toBeVisible();
  // The event is made by hand because its pointerType is the very thing under test.
  const leave = (pointerType: string) => fireEvent.pointerLeave(button('Blue').element(), { pointerType });
  leave(hand);
  // The panel must still be open after a while. Checked at once, this would pass even if closing
  // were merely delayed.
  await new Promise((resolve) => setTimeout(resolve, TIP_DELAY));
  await expect.element(button('Colors')).toHaveAttribute('aria-expanded', 'true');
  leave('mouse');
  await expect.element(button('Colors')).toHaveAttribute('aria-expanded', 'false');
});

it('keeps no press from the board under a panel that fades', async () => {
  // The fade is stretched to a minute, so that the closing panel is still in the page when the
  // point under it is looked up. The ground fills the board behind it.
  board(
    <>
      <style>{'.popover { animation-duration: 60s !important }'}</style>
      <div data-testid="ground" style={{ position: 'absolute', inset: 0 }} />
      <Colors label="Colors" />
    </>,
  );
  await button('Colors').click();
  await expect.element(button('Blue')).toBeInTheDocument();
  // Measured before the choice, as the point has to lie where the open panel was.
  const { left, top } = button('Blue').element().getBoundingClientRect();
  // Force skips the wait for an element at rest, which an animation of 60 seconds would hold up.
  await userEvent.click(button('Blue'), { force: true });
  // Closed but still in the page: the state in which a fading panel could catch a press.
  await vi.waitFor(() =>
    expect(document.querySelector<HTMLElement>('.colors-panel')?.dataset.state).toBe('closed'),
  );
  // Five pixels inside the corner of the former button, the topmost element must be the ground.
  expect(document.elementFromPoint(left + 5, top + 5)).toBe(page.getByTestId('ground').element());
});

it('takes the text of a button away with the click, as it covers the last line of a slide', async () => {
  // These tooltips are placed above their buttons, and the margin gives them room.
  board(<ZoomController style={{ marginTop: 100 }} />);
  const tip = page.getByRole('tooltip', { name: 'forward' });
  await userEvent.hover(button('forward'));
  await expect.element(tip).toBeVisible();
  await userEvent.click(button('forward'));
  // The pointer still rests on the button, so it is the click and not leaving that removes the
  // text.
  await expect.element(tip).not.toBeInTheDocument();
});

it('shows no text of the button to which a dialog gives the focus back, and leaves the page where it is', async () => {
  const Room = () => {
    const [isOpen, setOpen] = useState(false);
    return (
      <>
        <IconButton label="Setting" icon={null} onClick={() => setOpen(true)} />
        <ModalMask>{isOpen && <Modal title="Setting" onCancel={() => setOpen(false)} />}</ModalMask>
      </>
    );
  };
  // The board is made 3000 pixels high so that the page can be scrolled to 2000 further down.
  board(<Room />, 3000);
  const tip = page.getByRole('tooltip', { name: 'Setting' });
  await userEvent.keyboard('{Tab}');
  await expect.element(button('Setting')).toHaveFocus();
  await userEvent.keyboard('{Enter}{Escape}');
  await expect.element(button('Setting')).toHaveFocus();
  // A tooltip called up by the returning focus would have come by the end of this wait.
  await new Promise((resolve) => setTimeout(resolve, TIP_DELAY));
  await expect.element(tip).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  // Scrolls while the dialog is open, so that the button lies out of view when it gets the focus
  // back. A plain focus() would scroll the page to it.
  scrollTo(0, 2000);
  await userEvent.keyboard('{Escape}');
  await expect.element(button('Setting')).toHaveFocus();
  expect(scrollY).toBe(2000);
});

it('darkens its lower edge while more tools lie below', async () => {
  board(<Toolbar tools={tools} />, 200);
  const bar = document.querySelector('.toolbar')!;
  const list = document.querySelector('.toolbar-list')!;
  expect(bar.classList).toContain('toolbar-shadow');
  // More than can be scrolled; the browser stops at the end of the list.
  list.scrollTop = list.scrollHeight;
  // The shadow follows a scroll only after a debounce of 50 ms, so it has to be waited for.
  await vi.waitFor(() => expect(bar.classList).not.toContain('toolbar-shadow'));
  list.scrollTop = 0;
  await vi.waitFor(() => expect(bar.classList).toContain('toolbar-shadow'));
});

it('unfolds once for two quick clicks, as high as its tools when there is room', async () => {
  const report = vi.fn<(isOpened: boolean) => void>();
  board(<Toolbar tools={tools} defaultOpened={false} onOpenedChange={report} />);
  const bar = document.querySelector<HTMLElement>('.toolbar')!;
  const fold = bar.querySelector('button')!;
  fold.click();
  // Comes long before the 300 ms at which the state changes. Both clicks therefore aim at open,
  // and the second merely replaces the timer of the first.
  fold.click();
  await vi.waitFor(() => expect(document.querySelector('.toolbar-list')).not.toBeNull());
  expect(report.mock.calls).toEqual([[true]]);
  // Six steps of 38 plus 52 for the fold button and the air make 280 pixels, within the board's
  // 400.
  expect(bar.offsetHeight).toBe(6 * 38 + 52);
  await vi.waitFor(() => expect(bar.classList).not.toContain('toolbar-shadow'));
});
