import type { Envelope } from '../../wire/rest';
import { hosts } from '../../wire/settings';
import { createPPTTask, type ConvertedDocument, type PPTKind } from './task';

/** Ms. */
const ANSWER_MS = 10_000;

export interface ConvertOptions {
  /** Of a document in the cloud disk of the token's room. */
  url: string;
  kind: PPTKind;
  /** From 0 to 1. */
  onProgressUpdated?(progress: number): void;
}

/** For callers that hold a room's token and a document's address, but no token of a task. */
export class LegacyPPTConverterImplement {
  constructor(
    private readonly roomToken: string,
    private readonly region: string,
  ) {}

  async convert({ url, kind, onProgressUpdated }: ConvertOptions): Promise<ConvertedDocument> {
    const response = await fetch(`${hosts.whiteboard[0]}/v5/conversions`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', token: this.roomToken },
      body: JSON.stringify({ url }),
      signal: AbortSignal.timeout(ANSWER_MS),
    });
    const { code, msg, data } = (await response.json()) as Envelope<{ taskUuid: string; taskToken: string }>;
    if (code !== 0) throw new Error(msg);
    return createPPTTask({
      uuid: data.taskUuid,
      kind,
      taskToken: data.taskToken,
      region: this.region,
      callbacks: { onProgressUpdated: (progress) => onProgressUpdated?.(progress.convertedPercentage) },
    }).checkUtilGet();
  }
}
