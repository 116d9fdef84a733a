import { digest } from './digest';

/** How a quality event travels, of the classroom or of the whiteboard. */
export interface TallyoReportEnvelope {
  id: number;
  src: string;
  /** The event as a protocol buffer, in base64. */
  payload: string;
  qos: number;
  /** In seconds. */
  ts: number;
  sign: string;
}

export function reportEnvelope(id: number, src: string, payload: string, qos: number): TallyoReportEnvelope {
  const ts = Math.floor(Date.now() / 1000);
  return { id, src, payload, qos, ts, sign: digest(`payload=${payload}&src=${src}&ts=${ts}`) };
}
