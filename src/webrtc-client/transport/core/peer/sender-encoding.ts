import type { OrvanaRTCError } from '../../../foundation';

const PRIORITIES = ['very-low', 'low', 'medium', 'high'] as const;
type Priority = (typeof PRIORITIES)[number];

export interface VideoEncoding {
  scaleResolutionDownBy?: number;
  /** Bits per second. */
  maxBitrate?: number;
  maxFramerate?: number;
  networkPriority?: string;
}

export const isPriority = (value: string | undefined): value is Priority =>
  (PRIORITIES as readonly unknown[]).includes(value);

/** What isn't set or unknown stays as it is. Gives what the browser then holds. */
export async function changeFirstEncoding(
  sender: RTCRtpSender,
  { networkPriority, ...wanted }: VideoEncoding,
  whenEmpty: OrvanaRTCError,
): Promise<RTCRtpSendParameters> {
  const parameters = sender.getParameters();
  const [encoding] = parameters.encodings;
  if (!encoding) throw whenEmpty;
  const values = Object.entries(wanted).filter(([, value]) => value);
  Object.assign(encoding, Object.fromEntries(values), isPriority(networkPriority) && { networkPriority });
  await sender.setParameters(parameters);
  return sender.getParameters();
}
