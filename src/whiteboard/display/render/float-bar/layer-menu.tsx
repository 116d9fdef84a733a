import { BringToFront, SendToBack } from 'lucide-react';
import type { FloatBarDelegate } from './delegate';
import type { BarLabels } from './texts';

interface LayerMenuProps {
  delegate: FloatBarDelegate;
  labels: BarLabels;
  onDone(): void;
}

export function LayerMenu({ delegate, labels, onDone }: LayerMenuProps) {
  const entries = [
    [labels.toFront, BringToFront, () => delegate.moveSelectedComponentsToTop()],
    [labels.toBack, SendToBack, () => delegate.moveSelectedComponentsToBottom()],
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
