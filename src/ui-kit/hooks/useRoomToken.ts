import { useLayoutEffect, useState } from 'react';

/** How the room is arranged: as on a phone held upright, on one that lies, or with room for everything. */
export type RoomForm = 'upright' | 'lying' | 'wide';

/** The style sheet decides by the classroom's size, so that no look waits for a script. This reads its decision. */
const readToken = ({ lastElementChild }: HTMLElement): RoomForm =>
  ((lastElementChild && getComputedStyle(lastElementChild).getPropertyValue('--room-form')) ||
    'wide') as RoomForm;

export function useRoomToken(root: HTMLElement | null): RoomForm {
  const [form, setForm] = useState<RoomForm>('wide');
  useLayoutEffect(() => {
    if (!root) return;
    const read = () => setForm(readToken(root));
    read();
    const observer = new ResizeObserver(read);
    observer.observe(root);
    return () => observer.disconnect();
  }, [root]);
  return form;
}
