import { Emitter } from '../../base/emitter';
import {
  type ConnectionState,
  type MessageProperties,
  type OutgoingMessage,
  type RtmChannel,
  type RtmClient,
  type RtmMessage,
  RtmSdk,
  type SendOptions,
} from '../../messaging';
import { GenericErrorWrapper } from '../errors';
import { EduLogger } from '../logging/logger';
import { reportService } from '../setup';
import type { ConnectionEvent } from './events';

// They hold for every client made from here on, the first one included.
RtmSdk.setParameter({
  RECONNECTING_AP_INTERVAL: 2000,
  RECONNECTING_AP_NUM: 1,
  DISABLE_MESSAGE_COMPRESSION: true,
});

interface PeerText {
  message: RtmMessage;
  peerId: string;
  props: MessageProperties;
}

interface RtmWrapperEvents {
  ConnectionStateChanged: [change: ConnectionEvent];
  MessageFromPeer: [message: PeerText];
  TokenExpired: [];
}

export interface ChannelText {
  channelName: string;
  message: RtmMessage;
  memberId: string;
  messagePros: MessageProperties;
}

interface ObserverEvents {
  ChannelMessage: [message: ChannelText];
  MemberJoined: [member: { channelName: string; memberId: string }];
  MemberLeft: [member: { channelName: string; memberId: string }];
  MemberCountUpdated: [count: { channelName: string; memberCount: number }];
}

/** Hears one channel; it belongs to whoever asked for it. */
export type ChannelObserver = Emitter<ObserverEvents>;

interface ChannelName {
  channelName: string;
}

interface LoginOptions {
  appId: string;
  userUuid: string;
  rtmToken: string;
  uploadLog: boolean;
  area: string[];
}

interface InitOptions extends ChannelName {
  appId: string;
  uploadLog: boolean;
  uid: string;
  token: string;
}

type HistoryOption = Pick<SendOptions, 'enableHistoricalMessaging'>;

/** The session core's only way to the messaging client: one client for each login. */
export class RtmWrapper extends Emitter<RtmWrapperEvents> {
  connectionState: ConnectionState = 'DISCONNECTED';
  prevConnectionState: ConnectionState | '' = '';
  /** `init` notes a name before its channel is joined. */
  readonly channels = new Map<string, RtmChannel | undefined>();
  private currentClient?: RtmClient;

  constructor(private readonly orvanaRtm: RtmSdk = RtmSdk) {
    super();
  }

  get client(): RtmClient | undefined {
    return this.currentClient;
  }

  async login({ appId, userUuid, rtmToken, uploadLog, area }: LoginOptions): Promise<void> {
    const client = this.createClient(appId, uploadLog, area);
    try {
      await client.login({ uid: userUuid, token: rtmToken });
    } catch (error) {
      client.removeAllListeners();
      throw error;
    }
    this.currentClient = client;
  }

  /** For the running login; the next one brings its own. */
  async renewToken(rtmToken: string): Promise<void> {
    await this.currentClient?.renewToken(rtmToken);
  }

  /** Logs in without an area; after a failure the wrapper is as new. */
  async init({ appId, uploadLog, uid, token, channelName }: InitOptions): Promise<void> {
    const client = this.createClient(appId, uploadLog);
    EduLogger.info('[rtm]  wrapper init');
    client
      .on('ConnectionStateChanged', (...change) =>
        EduLogger.info('[rtm] [Wrapper] ConnectionStateChanged', ...change),
      )
      .on('MessageFromPeer', (...message) => EduLogger.info('[rtm] [Wrapper] MessageFromPeer', ...message));
    try {
      await client.login({ uid, token });
    } catch (error) {
      // The caller wants to hear why the login failed, not that the logout did too.
      await client.logout().catch(() => {});
      client.removeAllListeners();
      this.reset();
      throw GenericErrorWrapper(error);
    }
    this.currentClient = client;
    this.channels.set(channelName, undefined);
  }

  /** The channel isn't joined yet, and the observer hears nothing before it is. */
  createObserverChannel({ channelName }: ChannelName): [RtmChannel, ChannelObserver] {
    if (!this.currentClient) throw GenericErrorWrapper('the messaging client is not logged in');
    return [this.currentClient.createChannel(channelName), new Emitter<ObserverEvents>()];
  }

  join(channel: RtmChannel, observer: ChannelObserver, name: ChannelName): Promise<void> {
    const step = { event: 'joinRoom', category: 'rtm', api: 'joinChannel' };
    return reportService.measure(step, () => this._join(channel, observer, name));
  }

  async _join(channel: RtmChannel, observer: ChannelObserver, { channelName }: ChannelName): Promise<void> {
    channel.on('ChannelMessage', (message, memberId, messagePros) => {
      EduLogger.info('[rtm] ChannelMessage', message);
      observer.emit('ChannelMessage', { channelName, message, memberId, messagePros });
    });
    channel.on('MemberJoined', (memberId) => observer.emit('MemberJoined', { channelName, memberId }));
    channel.on('MemberLeft', (memberId) => observer.emit('MemberLeft', { channelName, memberId }));
    channel.on('MemberCountUpdated', (memberCount) =>
      observer.emit('MemberCountUpdated', { channelName, memberCount }),
    );
    try {
      await channel.join();
    } catch (error) {
      throw GenericErrorWrapper(error);
    }
    this.channels.set(channelName, channel);
  }

  /** A channel that was never joined is no error. */
  async leave({ channelName }: ChannelName): Promise<void> {
    const channel = this.channels.get(channelName);
    if (!channel) return;
    try {
      await channel.leave();
    } catch (error) {
      throw GenericErrorWrapper(error);
    }
    channel.removeAllListeners();
    this.channels.delete(channelName);
  }

  /** A failing logout is told, but leaves nothing behind either. */
  async destroyRtm(): Promise<void> {
    try {
      await this.currentClient?.logout();
    } finally {
      this.releaseChannels('removeAllListeners');
      this.reset();
    }
  }

  /** Forgets everything without logging out. */
  reset(): void {
    this.connectionState = 'DISCONNECTED';
    this.prevConnectionState = '';
    this.releaseChannels('eventClient removeAllListeners');
    EduLogger.info('[rtmWrapper] removeAllListeners');
    this.currentClient?.removeAllListeners();
    this.currentClient = undefined;
    EduLogger.info('[rtmWrapper] self removeAllListeners');
    this.removeAllListeners();
  }

  async sendChannelMessage(name: string, message: OutgoingMessage, options: HistoryOption): Promise<void> {
    const channel = this.channels.get(name);
    if (!channel) throw GenericErrorWrapper(`channel "${name}" is not joined`);
    await channel.sendMessage(message, options);
  }

  async sendPeerMessage(peerId: string, message: OutgoingMessage, options: HistoryOption): Promise<boolean> {
    if (!this.currentClient) throw GenericErrorWrapper('the messaging client is not logged in');
    return (await this.currentClient.sendMessageToPeer(message, peerId, options)).hasPeerReceived;
  }

  private createClient(appId: string, enableLogUpload: boolean, area?: string[]): RtmClient {
    const options = { enableLogUpload, logFilter: this.orvanaRtm.LOG_FILTER_DEBUG };
    return this.orvanaRtm
      .createInstance(appId, options, area)
      .on('ConnectionStateChanged', (newState, reason) => {
        this.prevConnectionState = this.connectionState;
        this.connectionState = newState;
        this.emit('ConnectionStateChanged', { newState, reason });
      })
      .on('MessageFromPeer', (message, peerId, props) =>
        this.emit('MessageFromPeer', { message, peerId, props }),
      )
      .on('TokenExpired', () => this.emit('TokenExpired'));
  }

  private releaseChannels(note: string): void {
    for (const [name, channel] of this.channels) {
      if (!channel) continue;
      EduLogger.info(`[rtmWrapper]  ${note} `, name);
      channel.removeAllListeners();
    }
    this.channels.clear();
  }
}
