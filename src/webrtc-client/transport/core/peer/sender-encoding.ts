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

type SenderParameters = RTCRtpSendParameters & { degradationPreference?: string };

const lastChanges = new WeakMap<RTCRtpSender, Promise<unknown>>();

/**
 * Changes what the browser holds for a sender, and gives what it then holds. One change at a time:
 * the browser refuses parameters that were read before the last change was through.
 */
export function changeParameters(
  sender: RTCRtpSender,
  change: (parameters: SenderParameters) => void,
): Promise<RTCRtpSendParameters> {
  const apply = async () => {
    const parameters = sender.getParameters();
    change(parameters);
    await sender.setParameters(parameters);
    return sender.getParameters();
  };
  const result = (lastChanges.get(sender) ?? Promise.resolve()).then(apply);
  lastChanges.set(
    sender,
    result.catch(() => {}),
  );
  return result;
}

/** What isn't set or unknown stays as it is. */
export const changeFirstEncoding = (
  sender: RTCRtpSender,
  { networkPriority, ...wanted }: VideoEncoding,
  whenEmpty: OrvanaRTCError,
): Promise<RTCRtpSendParameters> =>
  changeParameters(sender, ({ encodings: [encoding] }) => {
    if (!encoding) throw whenEmpty;
    const values = Object.entries(wanted).filter(([, value]) => value);
    Object.assign(encoding, Object.fromEntries(values), isPriority(networkPriority) && { networkPriority });
  });
