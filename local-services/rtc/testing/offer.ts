/**
 * Builds a fixed SDP offer with one audio and one video section, bundled on one transport.
 * `transport` gives the lines that both sections share; its argument is the mid, 0 for audio and 1
 * for video, which must match the BUNDLE group. The final `replaceAll` turns the template's
 * newlines into the CRLF line ends of SDP. H264 stands there with packetization modes 0 and 1, and
 * of these two just 108 has an rtx payload, 109.
 */
const transport = (mid: number) => `c=IN IP4 0.0.0.0
a=rtcp:9 IN IP4 0.0.0.0
a=ice-ufrag:kIVG
a=ice-pwd:DetZQBc3+Q1s4WG2P4YF5/+j
a=fingerprint:sha-256 C6:BB:35:AA:46:A0:A9:B6:0C:BE:B2:63:53:35:DE:0E:A5:40:D8:FB:CD:FC:84:62:E3:46:5A:CC:14:D2:B7:97
a=setup:actpass
a=mid:${mid}
a=extmap:3 http://www.ietf.org/id/draft-holmer-rmcat-transport-wide-cc-extensions-01
a=extmap:4 urn:ietf:params:rtp-hdrext:sdes:mid
a=rtcp-mux`;

/** What a browser offers for camera and microphone, with fewer codecs than usual. */
export const browserOffer = `v=0
o=- 7876486515858221481 2 IN IP4 127.0.0.1
s=-
t=0 0
a=group:BUNDLE 0 1
m=audio 9 UDP/TLS/RTP/SAVPF 111 63
${transport(0)}
a=sendrecv
a=rtpmap:111 opus/48000/2
a=rtcp-fb:111 transport-cc
a=fmtp:111 minptime=10;useinbandfec=1
a=rtpmap:63 red/48000/2
a=fmtp:63 111/111
a=ssrc:2937905615 cname:PSmtx
m=video 9 UDP/TLS/RTP/SAVPF 96 97 102 108 109
${transport(1)}
a=sendrecv
a=rtpmap:96 VP8/90000
a=rtcp-fb:96 goog-remb
a=rtcp-fb:96 transport-cc
a=rtcp-fb:96 nack pli
a=rtpmap:97 rtx/90000
a=fmtp:97 apt=96
a=rtpmap:102 H264/90000
a=rtcp-fb:102 nack pli
a=fmtp:102 level-asymmetry-allowed=1;packetization-mode=0;profile-level-id=42e01f
a=rtpmap:108 H264/90000
a=rtcp-fb:108 nack pli
a=fmtp:108 level-asymmetry-allowed=1;packetization-mode=1;profile-level-id=42e01f
a=rtpmap:109 rtx/90000
a=fmtp:109 apt=108
a=ssrc-group:FID 1001 1002
a=ssrc:1001 cname:PSmtx
a=ssrc:1002 cname:PSmtx
`.replaceAll('\n', '\r\n');
