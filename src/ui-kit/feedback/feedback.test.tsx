import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Button, Modal, Toast } from '..';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('keeps a toast while the pointer is over it, if it can stop', () => {
  const close = vi.fn<() => void>();
  const closeStopping = vi.fn<() => void>();
  render(<Toast closeToast={close}>plain</Toast>);
  render(
    <Toast closeToast={closeStopping} canStop>
      stopping
    </Toast>,
  );
  for (const text of ['plain', 'stopping']) fireEvent.mouseEnter(screen.getByText(text).parentElement!);
  vi.advanceTimersByTime(5000);
  expect(close).toHaveBeenCalledTimes(1);
  expect(closeStopping).not.toHaveBeenCalled();
  fireEvent.mouseLeave(screen.getByText('stopping').parentElement!);
  vi.advanceTimersByTime(2500);
  expect(closeStopping).toHaveBeenCalledTimes(1);
});

it('ties the buttons of a dialog, its close control and escape to its handlers', () => {
  const calls: string[] = [];
  const footer = [
    <Button key="no" action="cancel">
      No
    </Button>,
    <Button key="yes" action="ok">
      Yes
    </Button>,
  ];
  render(
    <Modal
      title="Sure?"
      footer={footer}
      onOk={() => void calls.push('ok')}
      onCancel={() => void calls.push('cancel')}
    />,
  );
  fireEvent.click(screen.getByText('Yes'));
  fireEvent.click(screen.getByText('No'));
  fireEvent.click(screen.getByLabelText('Close'));
  fireEvent.keyDown(screen.getByRole('dialog', { name: 'Sure?' }), { key: 'Escape' });
  expect(calls).toEqual(['ok', 'cancel', 'cancel', 'cancel']);
});
