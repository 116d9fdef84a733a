import { BringToFront, SendToBack } from 'lucide-react';
import type { FloatBarDelegate } from './delegate';

export function LayerMenu({ delegate, onDone }: { delegate: FloatBarDelegate; onDone: () => void }) {
  const entries = [
    ['Bring to front', BringToFront, () => delegate.moveSelectedComponentsToTop()],
    ['Send to back', SendToBack, () => delegate.moveSelectedComponentsToBottom()],
  ] as const;
  return (
    <div className="image-layer-menu">
      {entries.map(([label, Icon, move]) => (
        <button
          key={label}
          type="button"
          className="normal-button"
          title={label}
          aria-label={label}
          onClick={() => {
            move();
            onDone();
          }}
        >
          <Icon size={18} strokeWidth={1.75} />
        </button>
      ))}
    </div>
  );
}
