/** What the engine uses of the WebRTC client. */
export { OrvanaRTC } from '../../src/webrtc-client';
export { getDesktopScreenStream } from '../../src/webrtc-client/media/capture/desktop-sources';
