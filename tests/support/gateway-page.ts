/**
 * A client of the RTC gateway in its barest form: one socket, its frames and `RTCPeerConnection`. It
 * runs inside a page, so it is one function that uses nothing from outside.
 */

interface GatewayClient {
  /** Pushes in the order in which they came: kind, then the uid that they are about. */
  pushes: string[];
  join(ticket: string): Promise<{ uid: number; rejoin_token: string }>;
  /** Closes the socket without a word, opens a new one and takes the seat again. */
  rejoin(): Promise<{ peers: unknown[] }>;
  publish(kinds: { audio: boolean; video: boolean }, level?: 'high' | 'low'): Promise<void>;
  /** Turns a published kind off or on again, as a new offer on the same connection. */
  change(kind: 'audio' | 'video', on: boolean): Promise<void>;
  subscribe(uid: number, kinds: { audio: boolean; video: boolean }): Promise<void>;
  request<T = unknown>(type: string, message?: object): Promise<T>;
}

declare global {
  // eslint-disable-next-line no-var
  var gateway: GatewayClient;
}

export function installGatewayClient(options: { channel: string; codec: string }): void {
  const { channel, codec } = options;
  const processId = Math.random().toString(36);
  const pushes: string[] = [];
  interface Answer {
    _result: string;
    _message: { code?: number; reason?: string };
  }
  const waiting = new Map<string, (frame: Answer) => void>();
  let socket: WebSocket;
  let published: RTCPeerConnection;
  let seat: { uid: number; rejoin_token: string };
  let count = 0;

  const open = () =>
    new Promise<void>((resolve, reject) => {
      socket = new WebSocket(location.origin.replace('http', 'ws'));
      socket.onopen = () => resolve();
      socket.onerror = () => reject(new Error('no socket'));
      socket.onmessage = ({ data }) => {
        const frame = JSON.parse(data as string);
        if (frame._id !== undefined) waiting.get(frame._id)?.(frame);
        else pushes.push(`${frame._type} ${frame._message.uid ?? ''}`.trim());
      };
    });

  const request = <T>(type: string, message: object = {}) =>
    new Promise<T>((resolve, reject) => {
      const id = `${++count}`;
      waiting.set(id, ({ _result, _message }) =>
        _result === 'success'
          ? resolve(_message as T)
          : reject(new Error(`${_message.code} ${_message.reason}`)),
      );
      socket.send(JSON.stringify({ _id: id, _type: type, _message: message }));
    });

  const isUp = (connection: RTCPeerConnection) =>
    new Promise<void>((resolve) => {
      const check = () => connection.connectionState === 'connected' && resolve();
      connection.addEventListener('connectionstatechange', check);
      check();
    });

  /** Browsers refuse "recvonly" for a section that they offer as inactive; the gateway always answers so. */
  const alignDirections = (answer: string, offer: string) => {
    const direction = /a=(sendrecv|sendonly|recvonly|inactive)/;
    const offered = offer.split('m=').map((section) => direction.exec(section)?.[0] ?? '');
    const sections = answer.split('m=').map((section, n) => section.replace(direction, offered[n]!));
    return sections.join('m=');
  };

  /** Asks the gateway with the offer as it stands: no candidates, and none follow. */
  const negotiate = async (connection: RTCPeerConnection, type: string, message: object, isFirst = true) => {
    await connection.setLocalDescription();
    const { sdp } = connection.localDescription!;
    const offer = isFirst
      ? JSON.stringify({ messageType: 'OFFER', sdp, offererSessionId: 104, retry: true })
      : sdp;
    const answer = await request<{ sdp: string }>(type, { ...message, sdp: offer });
    const { sdp: text } = JSON.parse(answer.sdp) as { sdp: string };
    await connection.setRemoteDescription({
      type: 'answer',
      sdp: isFirst ? text : alignDirections(text, sdp),
    });
    await isUp(connection);
  };

  globalThis.gateway = {
    pushes,
    request,
    async join(ticket) {
      await open();
      const message = { channel_name: channel, process_id: processId, codec, ap_response: { ticket } };
      return (seat = await request<typeof seat>('JOIN', message));
    },
    async rejoin() {
      socket.close();
      await open();
      const { uid, rejoin_token: token } = seat;
      return request('REJOIN', { channel_name: channel, uid, token });
    },
    async publish(kinds, level = 'high') {
      const small = { width: 160, height: 120 };
      const video = kinds.video && (level === 'low' ? small : true);
      const stream = await navigator.mediaDevices.getUserMedia({ ...kinds, video });
      const connection = new RTCPeerConnection();
      for (const track of stream.getTracks())
        connection.addTransceiver(track, { direction: 'sendrecv', streams: [stream] });
      if (level === 'high') published = connection;
      await negotiate(connection, 'PUBLISH', { state: 'offer', stream_type: level, p2p_id: 1 });
    },
    async change(kind, on) {
      const transceiver = published.getTransceivers().find((t) => t.receiver.track.kind === kind)!;
      const stream = on ? await navigator.mediaDevices.getUserMedia({ [kind]: true }) : null;
      transceiver.direction = on ? 'sendrecv' : 'inactive';
      await transceiver.sender.replaceTrack(stream?.getTracks()[0] ?? null);
      await negotiate(published, 'PUBLISH', { state: 'negotiation', stream_type: 'high', p2p_id: 1 }, false);
    },
    async subscribe(uid, kinds) {
      const connection = new RTCPeerConnection();
      connection.addTransceiver('audio', { direction: 'recvonly' });
      connection.addTransceiver('video', { direction: 'recvonly' });
      connection.ontrack = ({ track }) => {
        const player = document.createElement(track.kind) as HTMLMediaElement;
        player.srcObject = new MediaStream([track]);
        player.autoplay = true;
        document.body.append(player);
      };
      await negotiate(connection, 'SUBSCRIBE', { stream_id: uid, p2p_id: 2, ...kinds });
    },
  };
}
