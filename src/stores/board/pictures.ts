import { measureImage } from '../../services/upload/image-size';
import type { Room } from '../../whiteboard/types';
import { fingerprint } from '../../wire/digest';

interface FetchedImage {
  uuid: string;
  file: File;
  url: string;
  /** As it fits into this window. */
  width: number;
  height: number;
}

const dataUrlOf = (blob: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });

/** Rejects when there is no picture at the address. */
export async function fetchImageFromUrl(url: string): Promise<FetchedImage> {
  const blob = await (await fetch(url)).blob();
  const file = new File([blob], url, { type: blob.type });
  const [size, dataUrl] = await Promise.all([measureImage(blob), dataUrlOf(blob)]);
  return { ...size, file, url, uuid: fingerprint(dataUrl) };
}

/** The coordinates are those of its middle, in pixels of the board's element. */
export function insertImageAtPoint(
  room: Room,
  image: FetchedImage & { coordinateX: number; coordinateY: number },
): void {
  const { uuid, url, width, height, coordinateX, coordinateY } = image;
  const { x, y } = room.convertToPointInWorld({ x: coordinateX, y: coordinateY });
  room.insertImage({ uuid, centerX: x, centerY: y, width, height, locked: false });
  room.completeImageUpload(uuid, url);
}
