export interface TextMessage {
  messageType: 'TEXT';
  text: string;
  rawMessage?: undefined;
}

export interface RawMessage {
  messageType: 'RAW';
  rawMessage: Uint8Array;
  description: string;
  text?: undefined;
}

/** Tells of a file on the chunk servers; `downloadMedia` fetches it by its `mediaId`. */
export interface FileMessage {
  messageType: 'FILE';
  mediaId: string;
  fileName: string;
  description: string;
  /** Bytes. */
  size: number;
  /** Travels in the message itself. */
  thumbnail?: Blob;
  text?: undefined;
  rawMessage?: undefined;
}

/** Pixels; 0 is unknown. */
export interface ImageSizes {
  width: number;
  height: number;
  thumbnailWidth: number;
  thumbnailHeight: number;
}

export interface ImageMessage extends Omit<FileMessage, 'messageType'>, ImageSizes {
  messageType: 'IMAGE';
}

export type MediaMessage = FileMessage | ImageMessage;

/** A received message. */
export type RtmMessage = TextMessage | RawMessage | MediaMessage;

/** A message to send. Without `messageType` it is read from the other fields. */
export interface OutgoingMessage extends Partial<
  Pick<FileMessage, 'mediaId' | 'fileName' | 'size' | 'thumbnail'> & ImageSizes
> {
  messageType?: string;
  text?: string;
  rawMessage?: Uint8Array;
  description?: string;
}

export interface MessageProperties {
  /** When the service took the message, in ms. */
  serverReceivedTs: number;
  isOfflineMessage: boolean;
  isHistoricalMessage: boolean;
}

export interface SendOptions {
  enableOfflineMessaging?: boolean;
  enableHistoricalMessaging?: boolean;
}

export interface SendResult {
  hasPeerReceived: boolean;
  /** Only for call messages: the first attempt got no answer. */
  hasReSent?: boolean;
}

const FILE_DEFAULTS = { fileName: '', description: '', thumbnail: new Blob(), size: 0 };
const IMAGE_DEFAULTS = { ...FILE_DEFAULTS, width: 0, height: 0, thumbnailWidth: 0, thumbnailHeight: 0 };

/** Fills in what a file or image message leaves open. Other messages need nothing. */
export function createMessage<M extends { messageType?: string }>(message: M): M {
  if (message.messageType === 'IMAGE') return { ...IMAGE_DEFAULTS, ...message };
  if (message.messageType === 'FILE') return { ...FILE_DEFAULTS, ...message };
  return message;
}
