import type { ReactNode } from 'react';
import CameraBroken from 'lucide-react/icons/unplug';
import CameraOff from 'lucide-react/icons/video-off';
import Person from 'lucide-react/icons/user-round';

interface Picture {
  width: number;
  height: number;
  drawing: ReactNode;
}

const chat = (
  <svg viewBox="0 0 120 120">
    <path
      className="picture-pale"
      d="M30 36h48a8 8 0 0 1 8 8v20a8 8 0 0 1-8 8H40l-9 9v-9h-1a8 8 0 0 1-8-8V44a8 8 0 0 1 8-8z"
    />
    <path className="picture-mark" d="M34 48h36M34 58h24" />
    <path
      className="picture-tint"
      d="M64 56h30a8 8 0 0 1 8 8v14a8 8 0 0 1-8 8h-2v8l-9-8H64a8 8 0 0 1-8-8V64a8 8 0 0 1 8-8z"
    />
    <path className="picture-tint-mark" d="M66 71h26" />
  </svg>
);

const folder = (
  <svg viewBox="0 0 180 180">
    <path className="picture-pale" d="M42 62a8 8 0 0 1 8-8h24l10 12h46a8 8 0 0 1 8 8v20H42z" />
    <path className="picture-deep" d="M42 80h96v36a8 8 0 0 1-8 8H50a8 8 0 0 1-8-8z" />
    <path className="picture-mark" d="M78 103h24" />
  </svg>
);

/** Pale two-tone drawings for places where nothing is to be shown yet. */
export const pictures = {
  emptyHistory: { width: 120, height: 120, drawing: chat },
  cameraBroken: { width: 90, height: 90, drawing: <CameraBroken /> },
  cameraClose: { width: 90, height: 90, drawing: <CameraOff /> },
  noBody: { width: 90, height: 90, drawing: <Person /> },
  noFile: { width: 180, height: 180, drawing: folder },
} satisfies Record<string, Picture>;
