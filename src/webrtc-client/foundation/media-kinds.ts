/**
 * Names the kinds of media and the video codecs as string unions.
 */
export type MediaKind = 'audio' | 'video';

export type VideoCodec = 'vp8' | 'vp9' | 'av1' | 'h264';
