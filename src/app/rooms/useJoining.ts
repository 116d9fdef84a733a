import { useRoomContext } from '../../stores';
import { logFailure } from '../log-failure';
import { useMountOnce } from './useMountOnce';

/** A page is the class: it joins when it appears. Of a failure the user learns from a dialog. */
export function useJoining(): void {
  const { joinRoom } = useRoomContext();
  useMountOnce(() => logFailure(joinRoom()));
}
