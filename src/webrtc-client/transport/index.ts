/** Media connections of the WebRTC client, their statistics, and the session descriptions they exchange. */
export { ConnectionEvent } from '../foundation';
export { PublishPeerConnection } from './core/peer/publish-peer-connection';
export { SubscribePeerConnection } from './core/peer/subscribe-peer-connection';
export { getSupportedCodecsFromSdp, type SupportedCodecs } from './core/sdp/codecs';
export { StatsCollector } from './core/statistics/stats-collector';
export type { ReceivedUser, SubscribeOptions } from './core/subscription';
export { LocalTrackPublisher } from './local-track-publisher';
export type { LowStreamParameter } from './low-stream';
export type {
  AnswerMessage,
  ConnectionEvents,
  OfferMessage,
  P2PConnection,
  P2PConnectionState,
} from './p2p-connection';
export { RemoteTrackSubscriber } from './remote-track-subscriber';
