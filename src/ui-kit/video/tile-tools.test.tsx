import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { TileTools } from './TileTools';

it('leaves the focus on a tool that was switched', () => {
  const { rerender } = render(<TileTools uid="amy2" micEnabled />);
  screen.getByRole('button', { name: 'close microphone' }).focus();
  rerender(<TileTools uid="amy2" micEnabled={false} />);
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'open microphone' }));
});
