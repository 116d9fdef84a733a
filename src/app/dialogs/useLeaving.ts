import { useRoomContext } from '../../stores';

/** Closes the dialog and ends the class on this page. */
export function useLeaving(id: string): () => Promise<void> {
  const { removeDialog, destroyRoom } = useRoomContext();
  return async () => {
    removeDialog(id);
    await destroyRoom();
  };
}
