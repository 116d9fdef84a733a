import { checkValidChannelName, checkValidNumber, checkValidString } from '../../../foundation';

const MAX_UID = 2 ** 32 - 1;
const MAX_TOKEN_LENGTH = 2047;

export interface ChannelMediaInfo {
  channelName: string;
  /** For that channel. Without one the app id is shown. */
  token?: string | null;
  /** In the source: whose media is relayed. In a destination: as whom he appears; 0 leaves it to the token. */
  uid: number;
}

function checkChannelMediaInfo(info: ChannelMediaInfo): void {
  checkValidChannelName(info?.channelName);
  checkValidNumber(info.uid, 'uid', 0, MAX_UID);
  if (info.token) checkValidString(info.token, 'token', 1, MAX_TOKEN_LENGTH);
}

/** From which channel a relay takes its media, and into which it brings it. */
export class ChannelMediaRelayConfiguration {
  private srcChannelMediaInfo?: ChannelMediaInfo;
  private readonly destChannelMediaInfos = new Map<string, ChannelMediaInfo>();

  setSrcChannelInfo(info: ChannelMediaInfo): void {
    checkChannelMediaInfo(info);
    this.srcChannelMediaInfo = info;
  }

  /** A name that is there already keeps its place. */
  addDestChannelInfo(info: ChannelMediaInfo): void {
    checkChannelMediaInfo(info);
    this.destChannelMediaInfos.set(info.channelName, info);
  }

  removeDestChannelInfo(channelName: string): void {
    checkValidChannelName(channelName);
    this.destChannelMediaInfos.delete(channelName);
  }

  getSrcChannelMediaInfo(): ChannelMediaInfo | undefined {
    return this.srcChannelMediaInfo;
  }

  getDestChannelMediaInfo(): Map<string, ChannelMediaInfo> {
    return this.destChannelMediaInfos;
  }
}
