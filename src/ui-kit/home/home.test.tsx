import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { Home } from './Home';
import type { HomeProps } from './home-props';

afterEach(cleanup);

const COMPLETE: HomeProps = {
  roomId: 'math4',
  userId: 'amy2',
  roomName: 'math',
  userName: 'amy',
  role: 'student',
  scenario: 'mid-class',
};

it.each<[string, HomeProps, boolean]>([
  ['all is there', {}, true],
  ['a hidden id is missing', { userId: '' }, false],
  ['a name has a blank', { roomName: 'ma th' }, false],
  ['a name is Chinese', { userName: '艾米' }, false],
  ['no role is chosen', { role: undefined }, false],
])('when %s, entering is possible: %s', (_, change, isPossible) => {
  render(<Home {...COMPLETE} {...change} />);
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Enter' }).disabled).toBe(!isPossible);
});

it('goes from About to the disclaimer and back, and to pages of the chosen language', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  render(<Home {...COMPLETE} language="en" />);
  const about = screen.getByRole('button', { name: 'About' });
  about.focus();
  fireEvent.click(about);
  fireEvent.click(screen.getAllByText('View')[0]!);
  expect(open.mock.calls[0]?.[0]).toMatch(/\/en\/privacy-policy\/$/);
  fireEvent.click(screen.getAllByText('View')[1]!);
  expect(screen.getAllByRole('dialog')).toHaveLength(1);
  fireEvent.click(screen.getByRole('button', { name: 'Back' }));
  expect(screen.getByText('Version Time')).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(document.activeElement).toBe(about);
});
