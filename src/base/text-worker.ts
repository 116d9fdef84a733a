/** A worker that runs this code, or nothing where the page's security policy forbids workers of this kind. */
export function startTextWorker(code: string): Worker | undefined {
  if (typeof Worker === 'undefined') return undefined;
  const url = URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));
  try {
    return new Worker(url);
  } catch {
    return undefined;
  } finally {
    URL.revokeObjectURL(url);
  }
}
