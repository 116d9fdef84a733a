/** 40 by 40 pixels, dark grey: a triangle and two bars. */
const PLAY_ICON =
  'iVBORw0KGgoAAAANSUhEUgAAACgAAAAoCAQAAAAm93DmAAAB60lEQVRIx83WO2hTYRiH8V8u2ouDDjo4WMEbR0EHFUoXXRyqVs4oCK7OjoLgKJZYqFiFDFbE4g1v6dJFN10UUXTQqBVBQVEHL22tbW0cQmlj0+ScJEP/03c55+F5+eD7XhZ7EqXTEJqljSrkagIm5620uWjQIa1hTcBU6TQgdNw6e23yLvgSFPJ1AzscwBJb7ZOWD8YCcaDJCntrnHRTp6Vxik9W3E3Z7arT1oeiQueXvFNXyVKzdnuMextMRCk+WfUL2OK8S9qlqntWNywmbbP9lskHI5U9oxkWs9oJt4WaKnnGAZLU4bI+QZhYCBq15Nk02a7TlNfBn3LFxzOcyQa9rthV7pDiG878t1GXFfLBz1LP2gyLWeWYuw5qmetZD5CEHfplbZs9pPqA0OqwQUctDxsEhLUyjhSv58YASVlZHKQbgvvtliy5hgALnsnIGcs1xPCbfn0+FO3qBU6675SHpua+j7UDh/Ua8H3WrR7giBt6vCz3dscHTnus25Dx8o1AXOBnWVmf/i+0NuCEId0e+VupSYkOfKXHdb8WdosD/GHAGW+qwaIBpz3Q7Z6JaN1YNeBH51zwNYpbdeC4nIynpuN0ivOBU6DghYw7RqO7LQR84rmVrjnrfVwY5VrihDYthk3W1hIv/vwDtjR8aw4pc6cAAAAASUVORK5CYII=';
const PAUSE_ICON =
  'iVBORw0KGgoAAAANSUhEUgAAACgAAAAoCAQAAAAm93DmAAAAX0lEQVRIx+3NQQ2AQAxE0Q9m6gETeKiw9YAJPNQNV5YmQMONnbm107zCcJn6cV1o2GkR+La/72G+POjPwWilPoEGt5unPoGfI1CgQIECBQoU+Gcw0kWU+gR6ArzUj5gDgJwURDz98AQAAAAASUVORK5CYII=';

/**
 * Stands on the children of a shape, not on the shape's own element, which stays without a
 * namespace.
 */
const DRAWING = 'xmlns="http://schemas.openxmlformats.org/drawingml/2006/main"';

/**
 * Guides come out in the order of the keys, and that order counts: a formula may use only built-in
 * names, adjustments and guides before it. For the arrow below at 200 by 200 with both adjustments
 * at 50000, y2 is 100, dx1 is 50, x1 and x2 are 50 and 150, dy1 is 50 * 100 / 100 = 50, and so y1
 * is 50.
 */
const guides = (formulas: Record<string, string>) =>
  Object.entries(formulas)
    .map(([name, formula]) => `<gd name="${name}" fmla="${formula}"/>`)
    .join('');

const lines = (...points: [x: string, y: string][]) =>
  points.map(([x, y]) => `<lnTo><pt x="${x}" y="${y}"/></lnTo>`).join('');

/** The published definitions lack it. This is `downArrow` upside down. */
const UP_ARROW = [
  `<upArrow><avLst ${DRAWING}>${guides({ adj1: 'val 50000', adj2: 'val 50000' })}</avLst><gdLst ${DRAWING}>`,
  guides({
    maxAdj2: '*/ 100000 h ss',
    a1: 'pin 0 adj1 100000',
    a2: 'pin 0 adj2 maxAdj2',
    y2: '*/ ss a2 100000',
    dx1: '*/ w a1 200000',
    x1: '+- hc 0 dx1',
    x2: '+- hc dx1 0',
    dy1: '*/ x1 y2 wd2',
    y1: '+- y2 0 dy1',
  }),
  `</gdLst><rect l="x1" t="y1" r="x2" b="b" ${DRAWING}/>`,
  `<pathLst ${DRAWING}><path><moveTo><pt x="l" y="y2"/></moveTo>`,
  lines(['hc', 't'], ['r', 'y2'], ['x2', 'y2'], ['x2', 'b'], ['x1', 'b'], ['x1', 'y2']),
  '<close/></path></pathLst></upArrow>',
].join('');

async function presetShapes(): Promise<Buffer> {
  const { default: definitions } = await import('modern-openxml/presetShapeDefinitions');
  // The misspelt closing tag is how the definitions spell it; a corrected one would match nothing
  // and the arrow would be left out without an error. `$&` puts the matched tag back behind the
  // arrow.
  return Buffer.from(definitions.replace('</presetShapeDefinitons>', `${UP_ARROW}$&`));
}

/**
 * Holds the promise, not its result, so requests that come while the first is still loading share
 * one load.
 */
let presets: Promise<Buffer> | undefined;

/** What every deck needs beside its own files. */
export async function publicFile(pathname: string): Promise<Buffer | null> {
  // Only these exact paths exist; null tells the caller to answer that nothing is there.
  switch (pathname) {
    case '/publicFiles/xml/PresetShapeDefinitions.xml':
      return (presets ??= presetShapes());
    case '/publicFiles/icon/play.png':
      return Buffer.from(PLAY_ICON, 'base64');
    case '/publicFiles/icon/pause.png':
      return Buffer.from(PAUSE_ICON, 'base64');
    default:
      return null;
  }
}
