/** Media connections of the WebRTC client, their statistics, and the session descriptions they exchange. */
export { ConnectionEvent } from '../foundation';
export { PublishPeerConnection } from './core/peer/publish-peer-connection';
export { SubscribePeerConnection } from './core/peer/subscribe-peer-connection';
export { getSupportedCodecsFromSdp, type SupportedCodecs } from './core/sdp/codecs';
export { StatsCollector } from './core/statistics/stats-collector';
export { LocalTrackPublisher } from './local-track-publisher';
export { RemoteTrackSubscriber } from './remote-track-subscriber';
