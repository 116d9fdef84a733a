/*
 * Runs a seeking node against callbacks that write down their calls, and compares the whole order
 * of them. The requests of a case are made without a pause, so the later ones arrive while the
 * first seek is still running.
 */
import { expect, it, vi } from 'vitest';
import { SeekingNode } from './seeking-node';

function seeking() {
  const heard: string[] = [];
  const start = async (_id: number, value: number) => {
    // The kind of seek isn't written down, so frame 1 and time 1 both read `start 1`.
    heard.push(`start ${value}`);
    return value;
  };
  const node: SeekingNode<number> = new SeekingNode({
    updateIsSeeking: () => heard.push(node.isSeeking ? 'seeking' : 'still'),
    startSeekingToFrameId: start,
    startSeekingToProgressTime: start,
    afterSeeking: (value) => heard.push(`at ${value}`),
    cancelSeeking: (value) => heard.push(`drop ${value}`),
  });
  return { node, heard };
}

it.each<[name: string, ask: (node: SeekingNode<number>) => void, steps: string[]]>([
  [
    'runs the first and the last of three quick seeks',
    (node) => [1, 2, 3].forEach((ms) => node.seekToProgressTime(ms)),
    ['start 1', 'drop 1', 'start 3', 'at 3'],
  ],
  [
    'takes the same seek once',
    (node) => [1, 1].forEach((ms) => node.seekToProgressTime(ms)),
    ['start 1', 'at 1'],
  ],
  [
    'tells a frame from a time of the same number',
    (node) => [node.seekToProgressTime(1), node.seekToFrameId(1)],
    ['start 1', 'drop 1', 'start 1', 'at 1'],
  ],
  [
    'starts nothing more after a stop',
    (node) => [node.seekToFrameId(1), node.seekToFrameId(2), node.stopSeeking()],
    ['start 1', 'drop 1'],
  ],
])('%s', async (_name, ask, steps) => {
  const { node, heard } = seeking();
  ask(node);
  // The seeks end after `ask` has returned, hence the wait until `still`.
  await vi.waitFor(() => expect(heard).toEqual(['seeking', ...steps, 'still']));
});
