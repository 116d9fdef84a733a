/** Ms without a byte. A line that is cut far away breaks no connection; it falls silent. */
const SILENCE_MS = 60_000;

/** The whole body. `onProgress` gets the share that has come, from 0 to 1, when the length is known. */
export async function readBody(response: Response, onProgress?: (share: number) => void): Promise<Blob> {
  if (!response.body) return new Blob();
  const total = Number(response.headers.get('Content-Length'));
  const silence = new AbortController();
  const watch = () => setTimeout(() => silence.abort(new Error('The download stands still')), SILENCE_MS);
  let timer = watch();
  let loaded = 0;
  const counter = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, stream) {
      clearTimeout(timer);
      timer = watch();
      loaded += chunk.byteLength;
      if (total) onProgress?.(Math.min(1, loaded / total));
      stream.enqueue(chunk);
    },
  });
  try {
    return await new Response(response.body.pipeThrough(counter, { signal: silence.signal })).blob();
  } finally {
    clearTimeout(timer);
  }
}
