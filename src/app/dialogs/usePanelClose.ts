import { useBoardContext, useGlobalContext } from '../../stores';

/** Opening a roster or the cloud disk took the tool out of the user's hand; closing it gives the tool back. */
export function usePanelClose(id: string): () => void {
  const { room, hasPermission, setTool } = useBoardContext();
  const { removeDialog } = useGlobalContext();
  return () => {
    const held = room && hasPermission ? room.state.memberState.currentApplianceName : 'reset';
    // The toolbar's name for it is another one.
    setTool(held === 'laserPointer' ? 'laser' : held);
    removeDialog(id);
  };
}
