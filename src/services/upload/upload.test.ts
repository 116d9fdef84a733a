/*
 * Checks the upload folder through its index: file types, list entries, picture sizes, the silence
 * limit and the digest. Window, `fetch` and the clock are replaced where a case needs them, so
 * nothing depends on a real screen or network.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import {
  digestFile,
  getImageSize,
  mapFileType,
  toMaterialItem,
  UploadService,
  type UploadRequest,
} from './index';

afterEach(() => void vi.unstubAllGlobals());

it.each([
  ['pptx', 'ppt'],
  ['docx', 'word'],
  ['MP4', 'video'],
  ['jpeg', 'image'],
  ['txt', 'excel'],
])('shows a .%s file as %s', (ext, type) => expect(mapFileType(ext)).toBe(type));

it('shows a file without a task as ready', () => {
  const record = { resourceUuid: 'a', resourceName: 'cat', ext: 'png', size: 1500, url: '', updateTime: 1 };
  expect(toMaterialItem(record)).toMatchObject({ size: '1.5 KB', taskUuid: '', convertedPercentage: 100 });
});

// In the first row 1280 pixels would be visible, more than 960, so the width becomes 960 and the
// height 960 / 2 = 480. In the third only the window limits: 800 wide, 400 high. A square counts
// as upright and takes the window's height, 600.
it.each([
  [2000, 1000, 1280, 800, 960, 480],
  [1000, 2000, 1280, 800, 480, 960],
  [1000, 500, 800, 600, 800, 400],
  [700, 700, 800, 600, 600, 600],
  [300, 200, 800, 600, 300, 200],
])('shows %i by %i in a window of %i by %i as %i by %i', (width, height, innerWidth, innerHeight, w, h) => {
  vi.stubGlobal('window', { innerWidth, innerHeight });
  expect(getImageSize({ width, height })).toEqual({ width: w, height: h });
});

it('gives up with a reason when the line falls silent before the upload', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  const service = new UploadService({ appId: 'a', sdkDomain: 'http://host', rtmUid: 'u', rtmToken: 't' });
  const request = { roomUuid: 'r', resourceUuid: 'f' } as UploadRequest;
  // The handler is attached before the clock moves, so the rejection never goes unhandled.
  const failure = service.handleUpload(request).catch(String);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await failure).toMatch(/connection was lost/);
});

it('tells large files apart by their last byte, and not by their names', async () => {
  // Longer than one piece of 8,388,608 bytes, so the last byte falls into the second piece.
  const bytes = new Uint8Array(9_000_000);
  const [one, renamed, other] = await Promise.all(
    [new File([bytes, 'a'], 'one'), new File([bytes, 'a'], 'two'), new File([bytes, 'b'], 'one')].map(
      digestFile,
    ),
  );
  expect(renamed).toBe(one);
  expect(other).not.toBe(one);
});
