import { logger } from '../../foundation';
import { getAudioContext } from './audio-context';

/**
 * Old Safari can't disconnect a node from one destination: it ignores the destination and cuts all.
 * There, a second disconnect from the same destination succeeds instead of failing.
 */
function probe(): boolean {
  const context = getAudioContext();
  const source = context.createBufferSource();
  const [first, second] = [context.createGain(), context.createGain()];
  source.connect(first);
  source.connect(second);
  source.disconnect(first);
  try {
    source.disconnect(first);
    return false;
  } catch {
    return true;
  } finally {
    source.disconnect();
  }
}

let disconnectsSingly: boolean | undefined;

/** Connects again, after each disconnect, to every destination that was to stay. */
export function rememberDestinations(node: AudioNode): void {
  logger.debug('polyfill audio node');
  const connect = node.connect.bind(node) as (
    to: AudioNode | AudioParam,
    output?: number,
    input?: number,
  ) => unknown;
  const disconnectAll = node.disconnect.bind(node) as () => void;
  const destinations = new Set<AudioNode>();

  const connectOnce = (to: AudioNode | AudioParam, output?: number, input?: number) => {
    if (to instanceof AudioParam) connect(to, output);
    else if (!destinations.has(to)) {
      destinations.add(to);
      connect(to, output, input);
    }
    return node;
  };
  const disconnectOne = (from?: AudioNode) => {
    disconnectAll();
    if (from) destinations.delete(from);
    else destinations.clear();
    for (const to of destinations) connect(to);
  };
  Object.assign(node, { connect: connectOnce, disconnect: disconnectOne });
}

/** Gives the node back, with a working `disconnect(destination)`. */
export function checkAudioNodeSupport<N extends AudioNode>(node: N): N {
  disconnectsSingly ??= probe();
  if (!disconnectsSingly) rememberDestinations(node);
  return node;
}
