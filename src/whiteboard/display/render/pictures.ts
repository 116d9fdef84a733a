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
