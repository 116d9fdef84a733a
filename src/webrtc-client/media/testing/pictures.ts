/** Pictures for the filters to work on, and ways to measure what comes out. */

const SKIN = [214, 164, 132];
/** Of `paintSample`: x, y, width and height as parts of the frame. */
export const AREAS = {
  skin: [0.1, 0.1, 0.3, 0.3],
  hair: [0.6, 0.1, 0.3, 0.3],
  cloth: [0.1, 0.6, 0.3, 0.3],
  wall: [0.6, 0.6, 0.3, 0.3],
} as const;

export type Area = readonly [x: number, y: number, width: number, height: number];

/** Four quarters with sharp edges and the same grain in each: skin and hair above, cloth and wall below. */
function paintSample(pen: CanvasRenderingContext2D): void {
  const { width, height } = pen.canvas;
  const colours = [SKIN, [40, 28, 20], [50, 80, 160], [128, 128, 128]];
  const image = pen.createImageData(width, height);
  let seed = 1;
  for (let i = 0; i < width * height; i++) {
    seed = (seed * 16_807) % 2_147_483_647;
    const quarter = (i % width < width / 2 ? 0 : 1) + (i < (width * height) / 2 ? 0 : 2);
    image.data.set([...colours[quarter]!.map((value) => value + (seed % 21) - 10), 255], 4 * i);
  }
  pen.putImageData(image, 0, 0);
}

/** A camera that looks at the sample, until its track is stopped. */
export function filmSample(width: number, height: number) {
  const pen = document.createElement('canvas').getContext('2d')!;
  const resize = (across: number, down: number) => {
    Object.assign(pen.canvas, { width: across, height: down });
    paintSample(pen);
  };
  resize(width, height);
  const track = pen.canvas.captureStream(10).getVideoTracks()[0]!;
  const timer = setInterval(() => {
    if (track.readyState === 'live') pen.drawImage(pen.canvas, 0, 0);
    else clearInterval(timer);
  }, 100);
  return { track, resize };
}

/** Mean brightness (0 to 255), its standard deviation, and the hue in degrees. */
export function measure({ data, width, height }: ImageData, [left, top, across, down]: Area) {
  const pixels: number[][] = [];
  for (let y = Math.round(top * height); y < (top + down) * height; y++)
    for (let x = Math.round(left * width); x < (left + across) * width; x++) {
      const [red = 0, green = 0, blue = 0] = data.subarray(4 * (y * width + x));
      const luma = 0.299 * red + 0.587 * green + 0.114 * blue;
      pixels.push([luma, 0.564 * (blue - luma), 0.713 * (red - luma)]);
    }
  const mean = (of: (pixel: number[]) => number) =>
    pixels.reduce((sum, pixel) => sum + of(pixel), 0) / pixels.length;
  const brightness = mean(([luma]) => luma!);
  const [cb, cr] = [mean((pixel) => pixel[1]!), mean((pixel) => pixel[2]!)];
  return {
    brightness,
    grain: Math.sqrt(mean(([luma]) => (luma! - brightness) ** 2)),
    hue: (Math.atan2(cr, cb) * 180) / Math.PI,
  };
}
