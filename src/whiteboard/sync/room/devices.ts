/*
 * Settles which kind of input device and screen a room works with, and checks whether the browser
 * can draw on a canvas as needed. Values given by the caller win; a missing one is derived from
 * the other, and media queries are asked when both are missing.
 */
import { ScreenType } from '../../display/render/style/screen-type';
import { DeviceType } from '../../primitives';

interface Devices {
  deviceType: DeviceType;
  screenType: ScreenType;
}

/**
 * Where matchMedia doesn't exist the whole chain gives undefined, and the answer is false.
 */
const has = (query: string): boolean => globalThis.matchMedia?.(query).matches ?? false;

/** What this page can be pointed at with. A page that doesn't tell has a mouse. */
function detectDevices(): Devices {
  if (!has('(any-pointer: coarse)'))
    return { deviceType: DeviceType.Desktop, screenType: ScreenType.Desktop };
  // Touch without a fine pointer means a phone screen; with both kinds, the screen counts as a
  // desktop's.
  if (!has('(any-pointer: fine)')) return { deviceType: DeviceType.Touch, screenType: ScreenType.Phone };
  return { deviceType: DeviceType.Surface, screenType: ScreenType.Desktop };
}

/** Each of the two says something of the other. */
export function chooseDevices({ deviceType, screenType }: Partial<Devices>): Devices {
  if (deviceType) {
    const likely = deviceType === DeviceType.Desktop ? ScreenType.Desktop : ScreenType.Phone;
    return { deviceType, screenType: screenType ?? likely };
  }
  if (!screenType) return detectDevices();
  return {
    deviceType: screenType === ScreenType.Desktop ? DeviceType.Desktop : DeviceType.Touch,
    screenType,
  };
}

/** All that the canvas engine calls. */
const CANVAS_MEMBERS = [
  'setTransform',
  'translate',
  'scale',
  'drawImage',
  'getTransform',
  'resetTransform',
  'clearRect',
  'fillStyle',
  'lineWidth',
  'strokeStyle',
  'lineJoin',
  'lineCap',
  'beginPath',
  'moveTo',
  'quadraticCurveTo',
  'bezierCurveTo',
  'stroke',
  'lineTo',
  'arc',
  'fill',
  'ellipse',
  'setLineDash',
  'strokeRect',
  'closePath',
];

export function isCanvasRenderEngineAvailable(): boolean {
  const context = globalThis.document?.createElement('canvas').getContext('2d');
  // The check for a context comes first, because the in operator throws on null.
  return Boolean(context) && CANVAS_MEMBERS.every((member) => member in context!);
}
