import { observer } from 'mobx-react-lite';
import { useGlobalContext } from '../../stores';
import { Card, Loading } from '../../ui-kit';

/** Stands on the page while the class is being entered. */
export const LoadingOverlay = observer(function LoadingOverlay() {
  const { loading } = useGlobalContext();
  if (!loading) return null;
  return (
    <div className="room-loading">
      <Card width={90} height={90}>
        <Loading />
      </Card>
    </div>
  );
});
