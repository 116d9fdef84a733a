import type { CursorAdapter } from './cursor-adapter';

/** A red point of light, centred on where the member points. */
export const LaserPointerCursorAdapter: CursorAdapter = {
  render: () => <div className="laser-pointer" />,
};
