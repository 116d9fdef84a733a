import type { CursorAdapter } from '../../../contract';

/** A red point of light, centred on where the member points. */
export const LaserPointerCursorAdapter: CursorAdapter = {
  render: () => <div className="laser-pointer" />,
};
