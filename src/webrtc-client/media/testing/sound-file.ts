const RATE = 8000;

/** The bytes of a WAV file with a steady tone, half as loud as can be. */
export function toneFile(seconds: number): Uint8Array<ArrayBuffer> {
  const samples = Int16Array.from(
    { length: seconds * RATE },
    (_, i) => 2 ** 14 * Math.sin((2 * Math.PI * 440 * i) / RATE),
  );
  const size = samples.byteLength;
  const word = (text: string) => new Uint32Array(new TextEncoder().encode(text).buffer)[0]!;
  // Two numbers of 16 bits each: plain samples in one channel; two bytes of 16 bits for each.
  const format = [0x1_0001, RATE, 2 * RATE, 0x10_0002];
  const head = Uint32Array.of(
    word('RIFF'),
    36 + size,
    word('WAVE'),
    word('fmt '),
    16,
    ...format,
    word('data'),
    size,
  );
  return Uint8Array.from([...new Uint8Array(head.buffer), ...new Uint8Array(samples.buffer)]);
}
