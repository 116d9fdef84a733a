import { colord, extend } from 'colord';
import a11y from 'colord/plugins/a11y';
import type { CSSProperties, ReactNode } from 'react';
import type { CursorAdapter, MemberDisplayer, Room, RoomBeside } from '../../whiteboard/types';
import type { CursorPayload } from '../../wire/board';

extend([a11y]);

/** Pens may be as light as white. */
const readableOn = (color: string) => (colord(color).isReadable('#fff') ? '#fff' : '#000');

/** Of the label, with its distance from the pointer. */
const HEIGHT = 26;

/** Right below the pointer's tip, in the member's colour. The board ends at its edges, and the name would too. */
const labelStyle = (color: string, { right, below }: RoomBeside): CSSProperties => ({
  transform: `translate(min(8px, ${right}px - 100%), ${below < HEIGHT ? 'calc(-100% - 8px)' : '8px'})`,
  padding: '1px 6px',
  borderRadius: 4,
  background: color,
  color: readableOn(color),
  fontSize: 12,
  lineHeight: '16px',
  width: 'max-content',
});

/** Shows who draws: the name of each other member at its pointer. */
export class CursorTool implements CursorAdapter {
  /** Once it is joined. */
  room?: Room;

  setRoom(room: Room): void {
    this.room = room;
  }

  render({ information, memberState }: MemberDisplayer, room: RoomBeside): ReactNode {
    const { cursorName, disappearCursor } = (information.payload ?? {}) as Partial<CursorPayload>;
    // Each member writes its own payload, and React throws at a record.
    if (typeof cursorName !== 'string' || !cursorName || disappearCursor) return null;
    return <div style={labelStyle(`rgb(${memberState.strokeColor.join(', ')})`, room)}>{cursorName}</div>;
  }
}
