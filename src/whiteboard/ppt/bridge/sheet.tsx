import type { ReactNode } from 'react';
import type { Size } from '../../primitives';
import type { SlideData } from '../document';
import { EmuToPx } from '../style/units';

interface SheetProps {
  /** Of the scene's background. */
  size: Size;
  /** Of the slide in it, if there is one. */
  data?: SlideData;
  children?: ReactNode;
}

/** A slide's place on the board: white until the slide is there, which is scaled to fit. */
export function Sheet({ size, data, children }: SheetProps) {
  const [width, height] = data ? [data.width / EmuToPx, data.height / EmuToPx] : [size.width, size.height];
  const scale = Math.min(size.width / width, size.height / height);
  return (
    <div className="ppt-sheet" data-page={data && data.index + 1} style={size}>
      <div style={{ width, height, transform: `scale(${scale})` }}>{children}</div>
    </div>
  );
}
