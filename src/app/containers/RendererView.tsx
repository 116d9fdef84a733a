import type { CSSProperties, ReactNode } from 'react';
import type { LocalUserRenderer, RemoteUserRenderer } from '../../session-core/media/renderers';
import { useMediaTrackPlayer } from '../../ui-kit';

interface RendererViewProps {
  track?: LocalUserRenderer | RemoteUserRenderer;
  id?: string;
  className?: string;
  style?: CSSProperties;
  mirror?: boolean;
  fitMode?: boolean;
  preview?: boolean;
  children?: ReactNode;
}

/** Plays a renderer's picture into itself. Key it by the track, so that a new track gets a new box. */
export function RendererView({
  track,
  id = '',
  className = '',
  mirror,
  style,
  fitMode,
  preview,
  children,
}: RendererViewProps) {
  const box = useMediaTrackPlayer({ track, fitMode, preview });
  return (
    <div ref={box} id={id} className={mirror ? `${className} mirror` : className} style={style}>
      {children}
    </div>
  );
}
