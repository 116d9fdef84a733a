import { redact } from '../base/redact';
import { ApplianceNames, type Room } from '../whiteboard/types';

/** Screens speak of tools, the whiteboard of appliances; an appliance's own name stands for itself. */
export const toolToApplianceMap: Partial<Record<string, ApplianceNames>> = {
  pen: ApplianceNames.pencil,
  pencil: ApplianceNames.pencil,
  square: ApplianceNames.rectangle,
  rectangle: ApplianceNames.rectangle,
  circle: ApplianceNames.ellipse,
  ellipse: ApplianceNames.ellipse,
  line: ApplianceNames.straight,
  straight: ApplianceNames.straight,
  selection: ApplianceNames.selector,
  selector: ApplianceNames.selector,
  text: ApplianceNames.text,
  hand: ApplianceNames.hand,
  eraser: ApplianceNames.eraser,
  laserPointer: ApplianceNames.laserPointer,
  arrow: ApplianceNames.arrow,
};

/** The pens that share one place in the toolbar. */
export const applianceToToolMap: Partial<Record<string, string>> = {
  pen: 'pen',
  pencil: 'pen',
  square: 'square',
  rectangle: 'square',
  circle: 'circle',
  ellipse: 'circle',
  line: 'line',
  straight: 'line',
};

interface MediaPlacement {
  url: string;
  originX: number;
  originY: number;
  width: number;
  height: number;
}

type Board = Pick<Room, 'insertPlugin'>;

function insertMedia(room: Board, kind: string, { url, ...place }: MediaPlacement): void {
  room.insertPlugin(kind, { ...place, attributes: { src: url } });
}

export function insertVideoPlugin(room: Board, media: MediaPlacement): void {
  console.log('video file', redact(media.url));
  insertMedia(room, 'video2', media);
}

export function insertAudioPlugin(room: Board, media: MediaPlacement): void {
  console.log('audio file', redact(media.url));
  insertMedia(room, 'audio2', media);
}
