/*
 * Offers two buttons that move the selected components to the top or the bottom through the
 * delegate. After either move `onDone` tells the caller, which holds the open state, to close the
 * menu.
 */
import { Icon } from '../icons';
import type { FloatBarDelegate } from './delegate';
import type { BarLabels } from './texts';

interface LayerMenuProps {
  delegate: FloatBarDelegate;
  labels: BarLabels;
  onDone(): void;
}

export function LayerMenu({ delegate, labels, onDone }: LayerMenuProps) {
  // `as const` keeps the names as literals, so they can index the labels and name an icon.
  const entries = [
    ['toFront', () => delegate.moveSelectedComponentsToTop()],
    ['toBack', () => delegate.moveSelectedComponentsToBottom()],
  ] as const;
  return (
    <div className="image-layer-menu">
      {entries.map(([name, move]) => (
        <button
          key={name}
          type="button"
          className="normal-button"
          title={labels[name]}
          aria-label={labels[name]}
          onClick={() => {
            move();
            onDone();
          }}
        >
          <Icon name={name} size={18} strokeWidth={1.75} />
        </button>
      ))}
    </div>
  );
}
