/** Ms before a picture is asked for again: lines drop, and an upload may be told of before it is complete. */
export const RETRIES_MS: readonly number[] = [300, 1000, 3000, 10_000, 30_000];

const after = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** Asks until it comes, as long as somebody wants it; the address may be another one each time. */
export async function awaitPicture(
  address: () => string,
  isWanted: () => boolean,
): Promise<HTMLImageElement | undefined> {
  for (const wait of RETRIES_MS) {
    const picture = await loadPicture(address()).catch(() => undefined);
    if (picture) return picture;
    await after(wait);
    if (!isWanted()) return undefined;
  }
  return loadPicture(address());
}

/** A canvas that shows the picture can only be read when the picture's host allows it (CORS). */
export async function loadPicture(src: string, isReadable = false): Promise<HTMLImageElement> {
  const image = new Image();
  if (isReadable) image.crossOrigin = 'anonymous';
  image.src = src;
  await image.decode();
  return image;
}

export async function objectUrlOf(canvas: HTMLCanvasElement): Promise<string> {
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  if (!blob) throw new Error('the screenshot is too large for a picture');
  return URL.createObjectURL(blob);
}
