import { useBoardContext, useGlobalContext } from '../../stores';

/** Opening a roster took the tool out of the user's hand; closing it gives the tool back. */
export function useRosterClose(id: string): () => void {
  const { room, hasPermission, setTool } = useBoardContext();
  const { removeDialog } = useGlobalContext();
  return () => {
    setTool(room && hasPermission ? room.state.memberState.currentApplianceName : 'reset');
    removeDialog(id);
  };
}
