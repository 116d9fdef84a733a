/**
 * Runs inside the pages: functions here are sent as text and must not use anything from outside
 * themselves.
 */

/** One sound or picture on a connection, in numbers since its start. */
interface StreamState {
  direction: 'in' | 'out';
  kind: 'audio' | 'video';
  /** The received or sent track. */
  trackId: string;
  /** "video/VP8". */
  codec: string;
  packets: number;
  packetsLost: number;
  bytes: number;
  /** Decoded or encoded pictures. */
  frames: number;
  width: number;
  height: number;
  /** Sum of the squared sound level over time: grows while something is heard. */
  soundEnergy: number;
}

export interface ConnectionState {
  state: RTCPeerConnectionState;
  ice: RTCIceConnectionState;
  streams: StreamState[];
}

export interface TrackState {
  id: string;
  kind: string;
  label: string;
  enabled: boolean;
  muted: boolean;
  /** "ended" once the page has let go of the device. */
  state: MediaStreamTrackState;
}

interface Kept {
  connections: RTCPeerConnection[];
  tracks: MediaStreamTrack[];
}

declare global {
  // eslint-disable-next-line no-var
  var keptMedia: Kept;
}

/** Keeps every connection and captured track of the page, so that a test can look at them. */
export function keepMedia(): void {
  const kept: Kept = { connections: [], tracks: [] };
  globalThis.keptMedia = kept;
  const Original = globalThis.RTCPeerConnection;
  globalThis.RTCPeerConnection = new Proxy(Original, {
    construct(target, args, newTarget) {
      const connection = Reflect.construct(target, args, newTarget) as RTCPeerConnection;
      kept.connections.push(connection);
      return connection;
    },
  });
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  if (!devices) return;
  for (const name of ['getUserMedia', 'getDisplayMedia'] as const) {
    const capture = devices[name].bind(devices);
    devices[name] = async (constraints) => {
      const stream = await capture(constraints);
      kept.tracks.push(...stream.getTracks());
      return stream;
    };
  }
}

export async function readConnections(): Promise<ConnectionState[]> {
  const readStreams = async (connection: RTCPeerConnection): Promise<StreamState[]> => {
    // The browser's own types leave out most of the fields.
    const reports = [...((await connection.getStats()) as unknown as Map<string, Record<string, never>>)];
    const byId = new Map(reports);
    return reports.flatMap(([, report]): StreamState[] => {
      const isIn = report.type === 'inbound-rtp';
      if (!isIn && report.type !== 'outbound-rtp') return [];
      const source = byId.get(report.mediaSourceId ?? '');
      return [
        {
          direction: isIn ? 'in' : 'out',
          kind: report.kind!,
          trackId: (isIn ? report.trackIdentifier : source?.trackIdentifier) ?? '',
          codec: byId.get(report.codecId ?? '')?.mimeType ?? '',
          packets: (isIn ? report.packetsReceived : report.packetsSent) ?? 0,
          packetsLost: report.packetsLost ?? 0,
          bytes: (isIn ? report.bytesReceived : report.bytesSent) ?? 0,
          frames: (isIn ? report.framesDecoded : report.framesEncoded) ?? 0,
          width: report.frameWidth ?? 0,
          height: report.frameHeight ?? 0,
          soundEnergy: (isIn ? report.totalAudioEnergy : source?.totalAudioEnergy) ?? 0,
        },
      ];
    });
  };
  return Promise.all(
    keptMedia.connections.map(async (connection) => ({
      state: connection.connectionState,
      ice: connection.iceConnectionState,
      streams: connection.connectionState === 'closed' ? [] : await readStreams(connection),
    })),
  );
}

export function readTracks(): TrackState[] {
  return keptMedia.tracks.map(({ id, kind, label, enabled, muted, readyState }) => ({
    id,
    kind,
    label,
    enabled,
    muted,
    state: readyState,
  }));
}
