/*
 * Drives the select with real key presses in a browser, since focus and the click that a button
 * makes of Enter or the space bar are the browser's work. Each test renders a select whose value
 * stays 0, so every opening starts again at "Default", whatever was chosen before. What counts is
 * the list of reported values.
 */
import { cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Modal, ModalMask, Select } from '..';

afterEach(cleanup);

const options = ['Default', 'Headset', 'Built in'].map((label, value) => ({ label, value }));

it('is used by keyboard inside a dialog that holds the focus', async () => {
  const choose = vi.fn<(value: number) => void>();
  const close = vi.fn<() => void>();
  render(
    <ModalMask>
      <Modal title="Devices" onCancel={close}>
        <Select aria-label="Microphone" isSearchable options={options} value={0} onChange={choose} />
      </Modal>
    </ModalMask>,
  );
  const field = page.getByRole('combobox', { name: 'Microphone' });
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  await expect
    .element(page.getByRole('option', { name: 'Default' }))
    .toHaveAttribute('aria-selected', 'true');
  await userEvent.keyboard('{Escape}');
  // Escape must end with the list: the dialog around it stays, and the focus returns to the field.
  expect(close).not.toHaveBeenCalled();
  await expect.element(field).toHaveFocus();
  // The "b" goes to the search field and leaves only "Built in", so Enter takes the first entry
  // offered, whose value is 2.
  await userEvent.keyboard('{Enter}b{Enter}');
  expect(choose.mock.calls).toEqual([[2]]);
  await expect.element(field).toHaveFocus();
});

it('goes to what is typed, in a closed list too', async () => {
  const choose = vi.fn<(value: number) => void>();
  const names = ['Default', 'Built in', 'Bus 2', 'Bus 10'].map((label, value) => ({ label, value }));
  render(<Select aria-label="Microphone" options={names} value={0} onChange={choose} />);
  await userEvent.keyboard('{Tab}bus 1{Enter}');
  // Ends the typed word, so that the next "b" starts a new one and isn't added to "bus 1".
  await new Promise((resolve) => setTimeout(resolve, 700));
  // From "Default" the first "b" goes to "Built in" and the second to "Bus 2", the value 2.
  await userEvent.keyboard('{Enter}bb{Enter}');
  expect(choose.mock.calls).toEqual([[3], [2]]);
});

it('opens and chooses with the space bar', async () => {
  const choose = vi.fn<(value: number) => void>();
  render(<Select aria-label="Microphone" options={options} value={0} onChange={choose} />);
  // The first blank opens the list at 0, the arrow goes to 1 and the second blank chooses that.
  await userEvent.keyboard('{Tab} {ArrowDown} ');
  expect(choose.mock.calls).toEqual([[1]]);
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument();
});
