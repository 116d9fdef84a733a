import type { SizeMap } from './attribute-check';

const MAX_CHANNELS = 10_000;

/** How large the attributes are that this client has set or read, for the channels that it used last. */
export class ChannelSizes {
  /** The longest unused first. */
  private readonly channels = new Map<string, SizeMap>();

  get(channelId: string): SizeMap | undefined {
    const sizes = this.channels.get(channelId);
    if (sizes) this.set(channelId, sizes);
    return sizes;
  }

  set(channelId: string, sizes: SizeMap): void {
    this.channels.delete(channelId);
    this.channels.set(channelId, sizes);
    if (this.channels.size > MAX_CHANNELS) this.channels.delete(this.channels.keys().next().value!);
  }

  merge(channelId: string, sizes: SizeMap): void {
    this.set(channelId, { ...this.channels.get(channelId), ...sizes });
  }

  delete(channelId: string): void {
    this.channels.delete(channelId);
  }
}
