export interface ImageSize {
  width: number;
  height: number;
}

/** Pixels. The longer side of a large picture in a large window. */
const LARGEST_SIDE = 960;

/** How large a picture is shown in this window. */
export function getImageSize({ width, height }: ImageSize): ImageSize {
  const { innerWidth, innerHeight } = window;
  const ratio = width / height;
  const fit = (wide: number, high: number) =>
    ratio > 1 ? { width: wide, height: wide / ratio } : { width: high * ratio, height: high };

  if (Math.min(width, innerWidth) > LARGEST_SIDE || Math.min(height, innerHeight) > LARGEST_SIDE)
    return fit(LARGEST_SIDE, LARGEST_SIDE);
  return width > innerWidth || height > innerHeight ? fit(innerWidth, innerHeight) : { width, height };
}

/** Rejects when the file is no picture. */
export async function measureImage(file: Blob): Promise<ImageSize> {
  const image = new Image();
  image.src = URL.createObjectURL(file);
  try {
    await image.decode();
    return getImageSize(image);
  } finally {
    URL.revokeObjectURL(image.src);
  }
}
