/**
 * The WebRTC client reads the services' addresses when it is loaded, and the bridge script runs before the
 * page has said where they are. So it starts with the first thing that needs it.
 */
export const library = () => import('./webrtc');

export const describe = (error: unknown): string => (error instanceof Error ? String(error) : 'unknown');
